import type { Glance } from '../../figures/glance.ts'
import { dayText, spaced } from '../../figures/words.ts'
import { periodsIn } from '../../figures/periods.ts'
import { looksAfter, teamsOf } from '../../teams/teams.ts'
import { changeAsked, JUDGES, type Does } from '../reading/change.ts'
import { figureAsked } from '../reading/figure.ts'
import { inFull } from '../reading/follow-up.ts'
import { questionsIn } from '../scripts.ts'
import { daysMeant, teamSessionMeant } from '../which-session.ts'
import { factTold } from './facts.ts'
import { ASKS_LEAVE, inviteTold, nextOfTeam, teamSessionTold } from './meetings.ts'
import { fasterMateTold, isAboutTeam, matesNamed, mateTold, strangerNamed, teamTold } from './mates.ts'
import { plannedTold, whereOfTeam } from './planned.ts'
import { figuresTold, whyTold } from './records.ts'
import { ownRecords } from './runs.ts'
import { notionTold, placeTold } from './words.ts'

/** What needs no text of his own: it is reckoned from the records, read off the calendar, or looked up. */

export interface Told {
  /** The script that says what he looks at and what may be asked next */
  script: string
  say: string[]
}

const SPARES_TEAM: readonly Does[] = [
  'free',
  'only',
  'move',
  'swap',
  'less',
  'more',
  'replace',
  'time',
  'ease',
]

/** His drafts change only the runner's own plan. */
function teamChangeTold(glance: Glance, does: Does): string[] | null {
  const { world, userId, today } = glance
  if (does === 'add' && isAboutTeam(glance))
    return teamsOf(world, userId).some((team) => looksAfter(team, userId))
      ? [
          '队里的课，在「群组」里打开你的队，点「计划」加。',
          '想要一整周，[做：说一句「帮跑团排一周的训练」]，我排好给你看。',
        ]
      : ['队里的课，群主和管理员才能加。', '[做：把想练的发到队里]，请他们加进去。']
  if (!SPARES_TEAM.includes(does)) return null
  const due = teamSessionMeant(glance)
  if (!due) {
    const [day] = daysMeant(glance)
    const other = nextOfTeam(glance)
    if (other && other.day === day && /团课|团训|队里|团里/.test(glance.question))
      return [`${dayText(day, today)}的「${other.session.details?.name}」你没有报名，不去不用跟谁说。`]
    return /团课|团训/.test(glance.question)
      ? [`${day ? dayText(day, today) : '往后四周'}没有团课。`, '要动你自己的课，说一声是哪天、哪一堂。']
      : null
  }
  const team = teamsOf(world, userId).find(({ id }) => id === due.session.plan.teamId)
  const isLeader = team && looksAfter(team, userId)
  return [
    `${dayText(due.day, today)}的「${due.session.name}」是团课，我不替你动。`,
    does === 'free' && isLeader
      ? '你自己不去，打开那堂课点「不参加」；整堂要改或者取消，点「编辑」。'
      : whereOfTeam(glance, due),
  ]
}

const changesBeside = (glance: Glance): boolean =>
  glance.question
    .split(/[\s，,。；;]+/)
    .some((part) => changeAsked(part) && !matesNamed({ ...glance, question: part }).length)

function find(glance: Glance): Told | null {
  const { question, today } = glance
  const telling = (script: string, say: string[] | null): Told | null => (say ? { script, say } : null)
  if (changeAsked(question) === 'enter') return null
  const mates = matesNamed(glance)
  const faster = telling('of-others', fasterMateTold(glance, mates))
  if (faster) return faster
  const [mate] = mates
  const invited = telling('of-others', inviteTold(glance, mate?.userId))
  if (invited) return invited
  // 跑完再约沈南星，帮我把长距离减掉 6 公里 wants the own plan changed.
  if (mate && changesBeside(glance)) return null
  if (mate) return telling('of-others', mateTold(glance, mate))
  const stranger = strangerNamed(glance)
  if (stranger)
    return {
      script: 'of-others',
      say: [`队友和好友里，我没找到「${stranger}」。`, '[做：用队里显示的名字再问一次]。'],
    }
  const lookedUp = telling('notion', notionTold(question)) ?? telling('in-the-app', placeTold(question))
  if (lookedUp) return lookedUp
  const whoComes =
    /谁|几个人|多少人|申请/.test(question) && isAboutTeam(glance)
      ? telling('of-others', teamTold(glance))
      : null
  if (whoComes) return whoComes
  const does = changeAsked(question)
  const ofSession =
    isAboutTeam(glance) && (!does || ASKS_LEAVE.test(question)) ? teamSessionTold(glance) : null
  if (ofSession) return telling('of-others', ofSession)
  if (does) return telling('planned', teamChangeTold(glance, does))
  const ofTeam = isAboutTeam(glance) ? telling('of-others', teamTold(glance)) : null
  if (ofTeam) return ofTeam
  const fact = telling('own-facts', factTold(glance))
  if (fact) return fact
  const [period] = periodsIn(question, today)
  const why =
    period && /为什么.{0,6}[少多]了?/.test(question) ? whyTold(ownRecords(glance), period, question) : null
  if (why) return telling('own-figures', why)
  const figure = isAboutTeam(glance) ? null : figureAsked(question, today)
  if (figure) return telling('own-figures', figuresTold(ownRecords(glance), figure))
  return telling('planned', plannedTold(glance))
}

/** 我全马最快是哪年 那年跑了多少: the second part asks of the time that answers the first. */
const OF_THEN = /^(.{4,}?)[\s，,。？?]+((?:那年|那会儿?|那时候?|当时|那个月).{2,})$/

function findBoth(glance: Glance): Told | null {
  const [, first, second] = OF_THEN.exec(glance.question) ?? []
  const told = first ? find({ ...glance, question: first }) : null
  if (!told || !second) return null
  const answer = told.say.join('')
  const question = inFull(second, { question: first!, answer }, glance.today)
  const more = find({ ...glance, question })
  return more && { ...told, say: [told.say[0]!, more.say[0]!] }
}

/** 我十公里最好多少 今年能破吗: the figure first; what he thinks of it comes after that. */
function findFirst(glance: Glance): Told | null {
  const [first, second, ...more] = questionsIn(glance.question)
  if (!first || !second || more.length || changeAsked(glance.question) || JUDGES.test(second)) return null
  const told = find({ ...glance, question: first })
  return told?.script === 'own-figures' || told?.script === 'own-facts' ? told : null
}

/** Null where one of the scripts has the answer */
export function toldFor(glance: Glance): Told | null {
  const told = findBoth(glance) ?? find(glance) ?? findFirst(glance)
  return told && { ...told, say: told.say.map(spaced) }
}
