/** What is only exclaimed after a figure, as the question that it is: 有点少吧, 才这么点, 好慢啊 */

const DOUBT = '那|这|也|我|感觉|好像|是不是|会不会|算不算|算|是'
const DEGREE = '有一?点儿?|偏|太|好|挺|真|还|才|这么|那么|不够|够|跑得|练得'
const END = '了|点儿?|些|吧|啊|呀|呢|吗|嘛|哦|诶|哎|[！!？?。~～\\s]'
const VERDICT = new RegExp(`^(?:${DOUBT}|${DEGREE})*(?<level>[多少快慢高低长短久])(?:${END})*$`)

/** The figure is called little, or poor. */
const AS_MUCH_AS: [says: RegExp, level: string][] = [
  [/^(就|才|只有)?(跑了?|有)?这么?一?点儿?(啊|吗|呀|吧)?$/, '少'],
  [/^(好|太|真|有点)?(菜|烂|拉胯|差|丢人|垃圾)(了|啊|吧|呀)*$/, '慢'],
  [/^(好|真|挺|还)(不错|可以|行|牛|厉害)(吧|啊|嘛|的|吗)*$/, '好'],
]

/** 多了吗, without a degree, asks beside what; 慢了吧 only says so. */
const IS_VERDICT = new RegExp(`^(?:${DOUBT})*(?:${DEGREE})|^[多少快慢高低长短久]了(点儿?|些)?[吧啊]$`)

/** 退步了啊 */
const CHANGED = /^(?:是不是|那|又|我|好像|感觉)*(退步|进步|变慢|变快)了(?:点|些)?[啊吧呀]$/

/** Null where it says something else */
export function verdictSaid(text: string): string | null {
  const [, other] = AS_MUCH_AS.find(([says]) => says.test(text)) ?? []
  const [, change] = CHANGED.exec(text) ?? []
  if (change) return `${change}了吗`
  const level = other ?? (IS_VERDICT.test(text) ? VERDICT.exec(text)?.groups?.level : undefined)
  // A run is short, and so it is little.
  const told = level?.replace('短', '少').replace(/[长久]/, '多')
  return told ? `算${told}吗` : null
}
