import { trimmedText } from '../../../src/lib/checks.ts'
import { type DateKey, shiftDateKey } from '../../../src/lib/time.ts'
import type { Glance } from '../../figures/glance.ts'
import { periodsIn, withoutPeriods } from '../../figures/periods.ts'
import { clockIn } from '../../figures/question.ts'
import { dateText, dayText } from '../../figures/words.ts'
import { looksAfter, teamsOf, type Team } from '../../teams/teams.ts'
import { nextOfTeam, whereText, type Next } from './next-of-team.ts'
import { PLACE, whereSaid } from './session-wishes.ts'
import { teamLedBy, type Told } from './team.ts'
import { matesNamed } from './who.ts'

/** What is written to all of the team, or to its captain: in the asking one's own words, with what the calendar knows of that day */

// ---- What it shall say ----

const ALL =
  '(?:大家伙?|全队|全体(?:队员)?|所有人|队员们?|队友们?|大伙儿?|他们|各位|(?:跑团|[队团群](?!长))里?(?:的人|所有人|大家)?|[快中慢]组(?:的人)?)'
const FOR_ME = '(?:麻烦|请|你来?)*(?:[帮替给][我咱]们?)?'
const TO_ALL = `(?:(?:[给跟对在往向]|发[到在给]?|贴[到在]?)${ALL})?`
/** 帮我写个, 给大家拟一条 */
const HEAD = new RegExp(
  `${FOR_ME}${TO_ALL}(?:写|拟|编辑?|起草|发)(?:(?:上|[一两几])?[个条句段则份点](?:话|短信)?|一下)(?:${TO_ALL})`,
)
/** 的集合通知发群里 */
const NOUN = new RegExp(
  `的?(?:集合|召集|报名|活动|团课|群|短)?(?:通知|公告|消息|召集(?:帖|令)?|提醒(?=$|[\\s，,。：:]))${TO_ALL}`,
)
/** 提醒大家 */
const TELL = new RegExp(
  `${FOR_ME}(?:通知|告诉|提醒|嘱咐|叮嘱|劝劝?|[跟和让叫喊]|问问?)(?:一[下声])?${ALL}(?:们)?(?:都?说(?:一[声下句])?|讲(?:一[声下])?|一[声下])?`,
)
/** Said at the beginning it asks for the text, too. */
const TELLS_ALL = new RegExp(
  `(?:^|[\\s，,])${FOR_ME}(?:(?:通知|告诉|提醒|嘱咐|叮嘱)(?:一[下声])?${ALL}|[跟和]${ALL}(?:说|讲))`,
)
const TO_CAPTAIN = /[跟和给向对](?:队长|领队|教练)(?:说(?:一[声下句])?|讲(?:一[声下])?|发(?:一?[条个句])?)?/
const ASKS_HOW = /怎么|咋|如何|[要用该能]不[要用该能]|能否|可以.*吗|什么时候|几点|哪|谁$|吗$/

/** 发通知怎么写 wants it written, 怎么通知大家 doesn't. */
const HOW_TO_WRITE = /前?(?:发|写)?(?:一?[个条份])?(通知|公告|群消息)(?:该|要|应该)?(?:怎么|咋|如何)写/

/** How it shall sound is none of its words. */
const TONE = /[，,\s]*(?:要|写得?|语气|说得?)?(热闹|活泼|俏皮|有趣|搞笑|幽默|正式|客气)一?[点些]的?/
const LIVELY = /热闹|活泼|俏皮|有趣|搞笑|幽默/
const SHORTER = /[，,\s]*(再?短一?[点些]|一句话就行|精简一?[点下]?|简单一?点|太长了?)[吧啊。]*$/
/** A session's notice says all of this by itself. */
const BARE =
  /团[课训跑练]|训练|活动|集合|跑步|长距离|间歇|夜跑|晨跑|长跑|时间|地点|下一?次|一起|参加|报名|[来去有跑练的和要]|[\s，,。：:]/g

interface Asked {
  words: string
  toCaptain: boolean
  isShort: boolean
}

/** Null where no text is asked for; no words where only the session is to be told */
function asked({ question, ...own }: Glance): Asked | null {
  const text = question.replace(SHORTER, '').replace(TONE, '').replace(HOW_TO_WRITE, '，帮我写个$1，')
  const toCaptain = TO_CAPTAIN.test(text)
  const [head] = HEAD.exec(text) ?? []
  const isWritten =
    head !== undefined &&
    (NOUN.test(text) ||
      TELL.test(text) ||
      toCaptain ||
      (/[话句条]/.test(head) && teamLedBy({ question, ...own }) !== undefined))
  if (!isWritten && !TELLS_ALL.test(text)) return null
  if (ASKS_HOW.test(text) && !/问问?/.test(text)) return null
  const words = [HEAD, TELL, NOUN, ...(toCaptain ? [TO_CAPTAIN] : [])]
    // 通知慢组周三早到 is for them alone.
    .reduce((rest, said) => rest.replace(said, (part) => /[快中慢]组/.exec(part)?.[0] ?? ' '), text)
    .replace(new RegExp(`发(?:[到在给])?${ALL}|发出去|你来写`), ' ')
    .split(/[\s，,。：:；;]+/)
    .map((part) => part.replace(/^(就?说|内容是?|就写|问问?(?=谁))|[吧啊哈的]$/g, ''))
    .filter(Boolean)
  return {
    words: words.join('，').replace(/(?<=，)报名$/, '来的报个名'),
    toCaptain,
    isShort: SHORTER.test(question),
  }
}

/** 写个通知吧 leaves open what it shall say. */
export const isBareWish = (text: string) =>
  HEAD.test(text) &&
  !text
    .replace(HEAD, '')
    .replace(/^(那|好)/, '')
    .replace(NOUN, '')
    .replaceAll(/[，,。\s吧呗]|^(话|一下)/g, '')

/** 欢迎新人 says what the text is for, not what it says. */
const IS_FOR =
  /表扬|夸|总结|祝|恭喜|感谢|谢谢|欢迎|鼓励|安慰|慰问|问候|打气|动员|道歉|招新|招人|拉人|计划|安排/

/** 写句话给林越 goes into the talk with her; 通知大家林越带队 doesn't. */
const isToOne = (glance: Glance) =>
  matesNamed(glance).length > 0 && !/通知|公告|群/.test(glance.question) && !TELL.test(glance.question)
export const letterWished = (glance: Glance): boolean =>
  HEAD.test(glance.question) && !/计划|课表|总结|安排/.test(glance.question) && isToOne(glance)
export const withoutHead = (text: string) => text.replace(HEAD, '')

/** 帮我写个通知 周六早上六点半 公园门口, in words of one's own; null where what stands written serves, or nobody is to read it */
export function noticeWished(glance: Glance): Asked | null {
  const { world, userId, today } = glance
  const wish = asked(glance)
  if (!wish || IS_FOR.test(wish.words) || !teamsOf(world, userId).length) return null
  if (isToOne(glance)) return null
  const isBare = !withoutPeriods(wish.words, today).replaceAll(BARE, '')
  // 下周日有长距离, which stands in no calendar yet
  const isUnknown =
    periodsIn(wish.words, today, 'future').length > 0 && nextOfTeam(glance)?.missed !== undefined
  return isBare && !isUnknown ? null : wish
}

// ---- In words ----

const CALLS_OFF = /取消|不[跑练来]了|停(一次|课|训|练)|暂停|不集合|不训练/
const CHANGES = /[改换]|推迟|提前|延后|往后|[早晚]半?个?小时/
const OF_MEETING =
  /[带穿戴]|迟到|准时|早到|空腹|热身|集合|报名|参加|照常|间歇|长距离|慢跑|[快中慢]组|新人|团[课训跑练]|训练/

/** What the calendar adds to it: when and where that day's session meets, as far as it isn't said */
function meetingOf(question: string, next: Next): string {
  const where = whereSaid(whereText(next, ''), question)
  const [clock = ''] = /\d{1,2}:\d{2}/.exec(where) ?? []
  const place = where.replace(clock, '').replace(/^，/, '')
  const isPlaced = PLACE.test(question) || (place && question.includes(place.replace(/^在|集合$/g, '')))
  const isTimed = clockIn(question) !== null
  if (isPlaced) return isTimed || !clock ? '' : `${clock}集合`
  return [isTimed ? '' : clock, place].filter(Boolean).join('，')
}

/** 周三团课取消 下雨 */
function inOwnWords(glance: Glance, team: Team, { words, toCaptain, isShort }: Asked): string[] {
  const isLeader = looksAfter(team, glance.userId)
  if (toCaptain)
    return [`复制这句发：「队长，${words.replace('请假', '请个假')}。」`, '发不发由你，我这边发不了消息。']
  const [day] = periodsIn(words, glance.today, 'future')
  const next = nextOfTeam({ ...glance, question: words }, team)
  const there = next && !next.missed && (day || OF_MEETING.test(words)) ? next : undefined
  const when = there && !day ? dayText(there.day, glance.today) : ''
  if (/催|没(报名|回|说|表态)/.test(words) && next)
    return [
      `复制这句发：「${dayText(next.day, glance.today)}${whereText(next, '')}，来不来点一下，我好分组。」`,
      '报名卡在那堂团课里，点「加入计划」或者「不参加」。',
    ]
  const isOff = CALLS_OFF.test(words)
  const offOn = isOff ? (there?.day ?? (day?.of === 'day' ? day.from : undefined)) : undefined
  const later = offOn && nextAfter(glance, team, offOn)
  const added = isOff
    ? later && `下次${dayText(later.day, glance.today)}${whereText(later, '')}`
    : there && OF_MEETING.test(words) && meetingOf(words, there)
  const text = isShort
    ? words.split('，').slice(0, 2).join('，')
    : [when + words, added].filter(Boolean).join('。')
  const isQuestion = /谁|吗$/.test(words)
  const change = isOff ? '右上角的「删除」' : '「编辑」，改成一样的'
  const mustMend = there && isLeader && (isOff || CHANGES.test(words) || clockIn(words) !== null)
  return [
    `复制这句发：「${text}${isQuestion && !added ? '？' : '。'}」`,
    mustMend
      ? `[做：再打开${dayText(there.day, glance.today)}的「${there.session.details?.name}」，点${change}]，报了名的人会收到通知。`
      : '贴到队里的「讨论」就行，我这边发不了。',
  ]
}

const nextAfter = (glance: Glance, team: Team, day: DateKey) =>
  nextOfTeam({ ...glance, question: '', today: shiftDateKey(day, 1) }, team)

/** To be copied into the team's discussion */
export const notice: Told = (glance, team) => {
  const wish = noticeWished(glance)
  if (wish) return inOwnWords(glance, team, wish)
  const found = nextOfTeam(glance, team)
  if (!found) return ['往后四周没有排团课，先在队里的「计划」加一堂。']
  const { details } = found.session
  const written = whereText(found, '')
  const where = whereSaid(written, glance.question)
  if (SHORTER.test(glance.question))
    return [
      `复制这句发：「${dayText(found.day, glance.today)}${where}，跑「${details?.name}」，来不了点「不参加」。」`,
    ]
  const more = trimmedText(details?.description).replace(/^\d{1,2}:\d{2} ?集合。/, '')
  return [
    '写好了，复制到队里的「讨论」就能发。',
    `${dateText(found.day)}${where ? `，${where}` : ''}，跑「${details?.name}」。${more}${LIVELY.test(TONE.exec(glance.question)?.[0] ?? '') ? '起不来的，想想早饭；跑不动的，来陪我们聊天。' : ''}来不了的点一下「不参加」。`,
    ...(where === written ? [] : [`课表上还写着${written}，[做：打开那堂课点「编辑」]，改成一样的。`]),
  ]
}
