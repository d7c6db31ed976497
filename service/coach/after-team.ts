import type { DateKey } from '../../src/lib/time.ts'
import { periodsIn, withoutPeriods } from '../figures/periods.ts'
import { asking, type Read, type Talk } from './going-on.ts'
import type { Glance } from '../figures/glance.ts'
import type { Script } from './scripts.ts'
import { inFull } from './reading/follow-up.ts'
import { changeAsked } from './reading/change.ts'
import { ofNewSession } from './told/new-session.ts'
import { teamLedBy } from './told/team.ts'

/** 我说的是后天那次, after a session of the team: the same question of that one */

const CORRECTS = /^(不是|不对|错了|我?[说问讲指]的?是?|是|那|[，,\s])+/
const OTHERS = /不是.*$/
const ONLY_THAT = /^(的|那|这|一|[次堂场节天个]|团课|训练|晚上?|早上|呢|啊|[，,\s？?])*$/

export function ofOtherSession({
  text,
  before,
  answer,
  script,
  meant,
  glance: { today },
}: Talk): Read | null {
  if (!script.tells?.startsWith('team')) return null
  // 上上次呢; 这次呢 after the last one is of the next.
  const [, which] = /^那?((?:上上|再[上前]|[上下这])一?[次回堂节])呢?$/.exec(text) ?? []
  if (which)
    return asking(
      which.replace('这', '下') + withoutPeriods(before, today).replace(/[上下]一?[次回堂节]/, ''),
    )
  // 帮我提醒一下大家 after who comes on Sunday is of that session.
  const [day] = periodsIn(before, today, 'future')
  if (meant[0]?.of.id === 'write-notice' && day?.of === 'day' && !periodsIn(text, today, 'future').length)
    return asking(`帮我写${before.slice(day.at, day.end)}团课的通知`)
  const said = text.replace(CORRECTS, '').replace(OTHERS, '')
  const [time, other] = periodsIn(said, today, 'future')
  if (!time || other || said === text || !ONLY_THAT.test(withoutPeriods(said, today))) return null
  return asking(inFull(`那${time.name}呢`, { question: before, answer }, today))
}

const GROUP = /[快中慢]组/
const OF_ONE_SESSION = /^(team(What|When|Comes|StaysAway|Unanswered|SessionPace|KeepUp)|mateComes|ownGroup)$/

/** 周日那次呢 after 周三团练去不去 */
function onOtherDay(question: string, before: string, today: DateKey): string | null {
  const [then] = periodsIn(question, today, 'future')
  const [day] = periodsIn(before, today, 'future')
  if (then?.of !== 'day' || day?.of !== 'day' || !ONLY_THAT.test(withoutPeriods(question, today))) return null
  return before.slice(0, day.at) + question.slice(then.at, then.end) + before.slice(day.end)
}

const OTHER_TIME = /^那?((?:上+|这|下+)个?[周月]|[去今]年)呢[？?]*$/

/** 慢组跑多快, 陈一鸣去不去, after what the team runs on Sunday: of that session, whatever else they would ask */
export function ofSameSession(
  before: string,
  { id, tells: told = '' }: Script,
  glance: Glance,
  { tells = '' }: Partial<Script> = {},
): Read | null {
  const { question, today } = glance
  const isOfLeading = id.startsWith('lead-')
  const made = ofNewSession(before, glance)
  if (made) return asking(made)
  const other = id === 'team-go' ? onOtherDay(question, before, today) : null
  // The same answer may hold for that day, too.
  if (other) return { ...asking(other), isReadOut: true }
  // 第二呢 after who ran most
  const [, nth] = /^那?(第[二三四五])[名个位]?(是谁|是|呢)*[？?]*$/.exec(question) ?? []
  if (nth && told === 'teamMost' && before.includes('最')) return asking(`${before} ${nth}名`)
  // 在团里排第几 after what one ran this month
  const [when] = periodsIn(before, today)
  // 上周呢 after 这周团练来了几个人
  const [, then] = OTHER_TIME.exec(question) ?? []
  if (then && when && told.startsWith('team'))
    return asking(before.slice(0, when.at) + then + before.slice(when.end))
  if (tells === 'teamPlace' && told === 'figures' && when && !periodsIn(question, today).length)
    return asking(`我${before.slice(when.at, when.end)}${question}`)
  // 上周日来了几个 after anything of leading a team is of its session.
  if (isOfLeading && /来了(几个|多少)人?/.test(question) && !question.includes('团课'))
    return asking(question.replace('来了', '的团课来了'))
  // 快组呢 after 慢组跑多快
  const [, group] = /^那?([快中慢]组)呢?[？?]*$/.exec(question) ?? []
  if (group && told.startsWith('team') && GROUP.test(before)) return asking(before.replace(GROUP, group))
  // 我比平均多吗 after what the team ran
  if (told === 'teamSum' && /^那?我.{0,3}比.{0,3}平均/.test(question)) return asking('我比队里平均跑得多吗')
  // 天冷 改轻松点吧, from who may change it
  const [of] = periodsIn(before, today, 'future')
  const isChange = told === 'teamWhat' && ['ease', 'less', 'replace'].includes(changeAsked(question) || '')
  if (isChange && teamLedBy(glance) && !periodsIn(question, today, 'future').length)
    return asking(`${of?.of === 'day' ? before.slice(of.at, of.end) : '下次'}的团课${question}`)
  const asksPace = tells === 'teamGroupPace'
  const isOfSession = OF_ONE_SESSION.test(told) && (asksPace || OF_ONE_SESSION.test(tells))
  if (!isOfSession || periodsIn(question, today, 'future').length) return null
  const [day] = periodsIn(before, today, 'future')
  if (day?.of === 'day') return asking(`${before.slice(day.at, day.end)}${question}`)
  return asksPace ? asking(`下次团课${question}`) : null
}
