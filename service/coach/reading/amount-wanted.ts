/** 敷多久 wants minutes, 多久能好 weeks: the kind of amount that a question asks for, and who has one */

const SOME = String.raw`(?:\d|[一两二三四五六七八九十半几])\s*(?:来|多|个|到.{1,3})?`
const WANTED: readonly (readonly [asked: RegExp, amount: RegExp])[] = [
  [
    /(多久|多长时间|时候|几天|几周|几个月|几个?(星期|礼拜)).{0,4}(好|恢复|缓|见|看|有效|变化|适应|习惯|[消退]|回来)|[休停养](多久|几)|几天$/,
    new RegExp(`${SOME}(?:天|周|月|年|星期|礼拜|晚)|当天|第[一二三]天|明后?天|马上|今[天晚]|多久`),
  ],
  [/多久|多长时间/, /秒|分钟|小时|(?<![白晴雨阴冷热])天|周(?!围)|[月年]|星期|礼拜|一刻|一直|多久|马上|随时/],
  [
    /([敷泡滚冰拉撑伸]|每?一?次|每[组处边]|组间|热身).{0,2}(多久|多长时间|几分钟|几秒)|几分钟|多少分钟/,
    /秒|分钟|小时|一刻/,
  ],
  [/几公里|多少公里|多远|几圈|多少米|几百米/, /公里|米|圈/],
  [/几次|几回|多久一次|几天一次/, /次|回|每天|天天|隔/],
  [/多少钱|预算|几百块/, /元|块|百|千|免费/],
]

/** 不用歇 says that there is none. */
const NONE = /^(不用|不会|不必|别|不能|不行)/

export const hasAmount = (text: string, say: readonly string[]): boolean =>
  WANTED.every(([asked, amount]) => !asked.test(text) || amount.test(say.join()) || NONE.test(say[0]!))

/** 一小时以内的 is only whom the rest of its sentence is for. */
const HALF_SAID = /(的|时候|的话)$/

/** 先跑多少公里, when he has just said 头一次跑 5 公里以内: the part of his own words that tells it */
export function amountSaid(said: readonly string[], text: string): string | null {
  const amounts = WANTED.filter(([asked]) => asked.test(text)).map(([, amount]) => amount)
  if (!amounts.length) return null
  const parts = said.flatMap((one) =>
    one
      .split('\n\n可以接着问')[0]!
      .replaceAll(/\[(做|停)：|\]|\[资料[^\]]*\]/g, '')
      .split(/[。；\n]+/)
      .filter((sentence) => !/^[|-]/.test(sentence))
      .flatMap((sentence) => sentence.split('，')),
  )
  const part = parts.find((one) => !HALF_SAID.test(one) && amounts.every((amount) => amount.test(one)))
  return part ? `${part.trim()}。` : null
}
