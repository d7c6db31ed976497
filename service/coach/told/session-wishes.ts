/*
 * Reads from a question what it wants changed in a team session. wanted matches day, time, place,
 * content and amounts separately, so one question can give several lines, while whereSaid writes a
 * new time and place into the existing text about meeting. Both look for a plain clock time
 * through clockFor first and turn to laterClock, which shifts the old time, when there is none.
 */
import type { Glance } from '../../figures/glance.ts'
import { periodsIn } from '../../figures/periods.ts'
import { clockIn } from '../../figures/question.ts'
import { dateText } from '../../figures/words.ts'
import { minutesNamed } from '../resized.ts'

/** When, where and what a question wants of a team's session */

/** What a place to meet ends with */
export const PLACE_END = '(?:起点|门口?|公园|体育场|操场|南头|北头|广场|桥头?|绿道|路口|江边|湖边|体育馆)'
/** 去绿道起点 */
export const PLACE = new RegExp(
  `(?:[去到在点半]|换成|改成|挪到)((?!时间|[改换挪])\\p{Script=Han}{1,8}${PLACE_END})`,
  'u',
)
/**
 * The gap before the verb may not cross a comma or full stop, so a group is not joined to an
 * amount from another clause.
 */
const GROUP_AMOUNT =
  /([快中慢]组)[^，。]*?(?:加到|改成|改到|减到|降到|变成|换成)\s*(\d+|[一两二三四五六七八九十]+)\s*([个组]|公里)/

const CONTENT =
  /[改换][成为]\s*(?:大家|全队|一起|跑|练)*((?:室内)?(?:核心|体能|拉伸|瑜伽)|爬坡|坡跑|上坡|间歇|节奏跑|慢跑|长距离|轻松跑|变速跑|力量|(?:\d+\s*[×xX*]\s*)?\d{3,4}\s*米|\d+\s*[个组]\s*\d{3,4}(?!\d|公里)米?)/
const WHOLE = /(?:改成|改到|缩到|缩成|减到|加到|换成|只跑)\s*(\d+)\s*(?:公里|k)/i

/** 06:30 of a session in the evening is 18:30. */
function clockFor(question: string, old: string | null | undefined): string | null {
  // 六点半太早了，改七点半
  const clock = clockIn(question.replace(/^.*[改换]/, '')) ?? clockIn(question)
  // Without a clock this is NaN, which does no harm because the next line tests clock first.
  const hour = Number(clock?.slice(0, 2))
  return clock && old && Number(old.slice(0, 2)) >= 12 && hour < 12 ? `${hour + 12}${clock.slice(2)}` : clock
}

/** When and where, with what the question says of it: 周日长跑七点集合 */
export function whereSaid(where: string, question: string): string {
  const [old] = /\d{1,2}:\d{2}/.exec(where) ?? []
  const clock = clockFor(question, old) ?? laterClock(question, old ?? null)
  const [, place] = PLACE.exec(question) ?? []
  // With no time in the old text there is nothing to replace, so the new one goes in front.
  const at = clock ? (old ? where.replace(old, clock) : [clock, where].filter(Boolean).join('，')) : where
  // The place takes whatever stands between 在 and 集合; a text without both stays as it is.
  return place ? at.replace(/(在).+(集合)/, `$1${place}$2`) : at
}

/** 推迟半小时, of a session at 18:50 */
export function laterClock(question: string, old: string | null): string | null {
  const [how] = /(推[迟后]|延后|往后|晚|提前|提早|早)[^，。周]{0,3}?(小时|分钟|刻钟)/.exec(question) ?? []
  const minutes = how ? minutesNamed(question.replace('一刻钟', '15分钟')) : 0
  if (!minutes || !old) return null
  const [hours = 0, rest = 0] = old.split(':').map(Number)
  // 18:50 is 1130 minutes, and half an hour later is 1160, written as 19:20. 提前 and 早 take the
  // minutes off instead.
  const at = hours * 60 + rest + (/前|早/.test(how!) ? -minutes : minutes)
  return `${String(Math.floor(at / 60)).padStart(2, '0')}:${String(at % 60).padStart(2, '0')}`
}

/** 改到周六: where it goes, not where it stands */
export const goalOf = ({ question, today }: Glance) =>
  periodsIn(question, today, 'future').find(
    ({ at, of }) => of === 'day' && /[改挪换推调移][到成至]\s*$/.test(question.slice(0, at)),
  )

/** What is to be written into a team's session */
export function wanted(glance: Glance, old: string | null): string[] {
  const { question } = glance
  const goal = goalOf(glance)
  const clock = clockFor(question, old)
  // A shift counts only where no clock time was found, so the two lines about meeting never stand
  // together.
  const later = clock ? null : laterClock(question, old)
  const [, place] = PLACE.exec(question) ?? []
  const [, group, amount, unit] = GROUP_AMOUNT.exec(question) ?? []
  // 慢组减两个
  const [, fewer, by] =
    /([快中慢]组)[^，。]{0,3}([加减少多][跑练]?[一两二三四五\d][个组])/.exec(question) ?? []
  const [, length] = WHOLE.exec(question) ?? []
  const [, content] = CONTENT.exec(question) ?? []
  // 把周三的 400 改成 800
  const [, was, reps] =
    /(\d{3,4})米?的?[改换]成(\d{3,4})(?!\d|公里)/.exec(question.replaceAll(/\s/g, '')) ?? []
  // Where two patterns can match the same words, one gives way: content silences the swap of
  // metres, and a named group silences both the whole distance and the looser more or less.
  return [
    ...(goal ? [`日期改成${dateText(goal.from)}`] : []),
    ...(clock ? [`集合${old && old !== clock ? `从${old}` : ''}改成${clock}`] : []),
    ...(later ? [`集合从${old}改成${later}`] : []),
    ...(place ? [`地点改成${place}`] : []),
    ...(content ? [`内容改成${content}`] : []),
    ...(reps && !content ? [`${was}米改成${reps}米`] : []),
    ...(length && !group ? [`全程改成${length}公里`] : []),
    ...(group ? [`${group}改成${amount}${unit}`] : []),
    ...(fewer && !group ? [`${fewer}${by}`] : []),
  ]
}
