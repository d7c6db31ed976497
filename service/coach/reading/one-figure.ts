/** Who asks for one figure of what was just said gets that one, not all of it again. */

const AMOUNTS: [asked: RegExp, told: RegExp][] = [
  [/提前(多久|几)/, /\d?(小时|天|周|分钟).{0,3}(以|之)?前|前.{0,3}[\d一两三]+ ?(小时|天|周)/],
  [/哪几?[年天]|什么时候|啥时候|几号/, /\d+ 月 \d+ 日|\d{4} 年|周[一二三四五六日]|[昨今明]天/],
  [/在哪|哪里|哪儿/, /在.{2,10}集合/],
  [/爬升/, /爬升 ?\d/],
  [/多少钱|预算/, /[\d百]+ ?.{0,2}[元块]/],
  [/几[个支条]/, /[\d一两三四]+ ?[个支条](?!小时|月)/],
  [
    /多久|多长时间|几分钟|多少分钟/,
    /\d+ ?(到 ?\d+ ?)?(分钟|个?小时|个?月|天|周)|[半一两三几]个?(小时|天|周|月)/,
  ],
  [/几天|几次|次数|多少[天次]/, /[\d一两二三四五六]+ ?(到[\d一两二三四五六]+)?[天次]|明后天/],
  [/几组|多少组/, /[\d一两二三四五六]+ ?(组|次)/],
  [/多少公里|几公里|多远/, /\d ?公里/],
  [/多快|配速|几分配/, /\d:\d\d/],
  [/心率/, /心率.{0,8}\d/],
  [
    /^(那|到底|具体)?([是少多差快慢高低掉涨降]?了?多少|[快慢多少高低]了还是)/,
    /(?<![\d年月])\d+(\.\d+)? ?(公里|小时|分钟|秒|米|次|下)|\d:\d\d/,
  ],
  [/几点/, /[\d一二三四五六七八九十]点|\d:\d\d/],
]

export function figureSaid(said: string, question: string): string | null {
  const [, told] = AMOUNTS.find(([asked]) => asked.test(question)) ?? []
  const sentences = said.replaceAll(/\[(做|停)：|\]|\{[^}]*\}/g, '').split(/[。\n]+/)
  const found = told && sentences.find((sentence) => told.test(sentence) && !sentence.startsWith('|'))
  if (!found) return null
  // Of a whole row of figures only that one
  const parts = found.split('，')
  const part = parts.length > 2 ? parts.find((one) => told!.test(one)) : found
  return `${(part ?? found).trim()}。`
}
