/*
 * Answers questions about a teammate's training or a team's session in ready sentences.
 * `answerOfTeam` picks `ofMember` or `ofSession` by the kind of reference, and both begin by
 * looking the team up through the asking one, so a reference to a team that isn't theirs ends in
 * null. What a member's runs say is filtered by sight before anything is counted.
 */
import type { CoachContextRef } from '../../src/lib/api/chat.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { mondayOf, shiftDateKey } from '../../src/lib/time.ts'
import { countOf, floorPercent, summarizeMemberProgress } from '../../src/training/teams/plan-progress.ts'
import type { Glance } from '../figures/glance.ts'
import { dayText } from '../figures/words.ts'
import { people } from '../people.ts'
import { dayOf, isRun, kilometresOf } from '../runs/activity.ts'
import { withProgress } from '../sight/plan-progress.ts'
import { seesActivity, sightOf } from '../sight/sight.ts'
import { ownTeamSession } from '../teams/sessions.ts'
import { teamsOf } from '../teams/teams.ts'
import { diaryOf } from '../training/diary.ts'
import type { Answer } from './scripts.ts'

/** What the coach says of a teammate, or of a team's session: what the asking one may see, and nothing else */

const WEEKS = 4

function ofMember({ world, userId, today }: Glance, { teamId, userId: memberId }: CoachContextRef) {
  // The team has to be one of the asking one's and has to contain the member; otherwise there is
  // no answer at all.
  const team = teamsOf(world, userId).find(({ id, members }) => id === teamId && members.has(memberId!))
  if (!team) return null
  const sight = sightOf(world, userId, memberId!, [team])
  const name = userId === memberId ? '你' : (people(world).get(memberId!)?.nickname ?? '这位队友')
  // Today is one of the 28 days: from 2026-12-24 the count goes back 27 days, to 2026-11-27.
  const since = shiftDateKey(today, 1 - 7 * WEEKS)
  const runs = diaryOf(world, memberId!).activities.filter(
    (run) => isRun(run) && dayOf(run) >= since && seesActivity(sight, run),
  )
  // Takes the activities to be in order of time, the latest at the end.
  const last = runs.at(-1)
  if (!last)
    return sight.training === 'NONE'
      ? [`${name}没把训练给队里看，我也看不到。`, '[做：直接问一句最近练得怎么样]。']
      : [`${name}最近四周没有能看到的跑步记录。`, '[做：发个消息问问]，也许只是表没同步。']
  const week = runs.filter((run) => dayOf(run) >= mondayOf(today))
  // Rounds the sum, not the single runs: twice 5.4 km gives 11, not 10.
  const km = (some: typeof runs) => Math.round(sumOf(some.map(kilometresOf)))
  return [
    `${name}这周跑了 ${week.length} 次，${km(week)} 公里；最近四周 ${runs.length} 次，${km(runs)} 公里。`,
    `最近一次是${dayText(dayOf(last), today)}，${kilometresOf(last).toFixed(1)} 公里。${
      sight.training === 'MATCHED' ? '我只看得到跟团队课有关的。' : ''
    }`,
    '[做：想知道累不累，当面问最准]。',
  ]
}

function ofSession({ world, userId, today }: Glance, { teamTrainSetId }: CoachContextRef) {
  const found = ownTeamSession(world, userId, teamTrainSetId!)
  if (!found) return null
  const { details, date } = found.session
  const progress = summarizeMemberProgress(withProgress(world, userId, found.team)(found.session), [])
  const plan = [details?.name, details?.location, details?.description].filter(Boolean).join('。')
  const { total, completion } = progress
  // Before the day itself, only the number of people and the plan are told, as nothing can be done
  // yet.
  if (date > today) return [`${total} 个人报了名，还没到这天。`, `安排是：${plan}`]
  // Whoever isn't pending counts as done: 12 people with 4 pending give 8.
  const done = total - countOf(progress, 'pending')
  // Without a completion figure, the share is left out of the sentence instead of being shown as
  // 0%.
  const share = completion === null ? '' : `，全队完成 ${floorPercent(completion)}%`
  return [`${total} 个人里 ${done} 个练了${share}。`, `安排是：${plan}`]
}

/** Null where there is nothing of theirs to tell */
export function answerOfTeam(glance: Glance, about: CoachContextRef): Answer | null {
  const say =
    about.kind === 'TEAM_MEMBER'
      ? ofMember(glance, about)
      : about.kind === 'TEAM_PLAN'
        ? ofSession(glance, about)
        : null
  return say && { say }
}

/** What the client offers to ask of them */
export const ASKS_OF_TEAM = /练得怎么样|练了多少|完成得怎么样|怎么安排的/
