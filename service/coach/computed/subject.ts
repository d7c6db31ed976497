/*
 * Answers from the records when a conversation is about a teammate, a team session or an activity.
 * subjectAnswer first checks whether the script calls for records, then picks a function from
 * SUBJECTS by the kind of subject. Each of these looks up the subject on behalf of the runner who
 * asks and returns null where it has nothing to add, which leaves the answer to the script. For a
 * teammate, visibility filters the activities before anything is counted, so totals cover only
 * what the coach may use.
 */
import type { CoachContextRef } from '../../../src/lib/api/coach.ts'
import { sumOf } from '../../../src/lib/checks.ts'
import { mondayOf, shiftDateKey } from '../../../src/lib/time.ts'
import { activityEntryFromRecord } from '../../../src/training/entries/activity-entries.ts'
import {
  floorPercent,
  memberCountOf,
  summarizeMemberProgress,
} from '../../../src/training/teams/plan-progress.ts'
import { normalizeSportType } from '../../../src/training/workout/sport.ts'
import type { Glance } from '../../figures/glance.ts'
import { mayRun } from '../../figures/limits.ts'
import { dayText, paceText } from '../../figures/words.ts'
import { dayOf, isRun, kilometresOf } from '../../runs/activity.ts'
import { withMemberProgress } from '../../visibility/plan-progress.ts'
import { canSeeActivity } from '../../visibility/visibility.ts'
import { visibleToCoach } from '../../visibility/to-coach.ts'
import { ownTeamSession } from '../../teams/sessions.ts'
import { teamsOf } from '../../teams/teams.ts'
import { diaryOf } from '../../training/diary.ts'
import { activityIn, nameOf } from '../subject.ts'
import type { Script } from '../texts/scripts.ts'

/**
 * What the coach says about the subject of a conversation: a teammate, a team's session, or an activity that isn't the
 * runner's own run
 */

const WEEKS = 4

function ofMember({ world, userId, today }: Glance, { teamId, userId: memberId }: CoachContextRef) {
  // Both people must belong to the team: teamsOf yields the asking runner's teams, and the
  // teammate has to be a member of the one in the context.
  const team = teamsOf(world, userId).find(({ id, members }) => id === teamId && members.has(memberId!))
  if (!team || memberId === userId) return null
  const visibility = visibleToCoach(world, userId, memberId!, [team])
  const name = nameOf(world, memberId) ?? '这位队友'
  // Today is one of the 28 days, so the first lies 27 days back.
  const since = shiftDateKey(today, 1 - 7 * WEEKS)
  const runs = diaryOf(world, memberId!).activities.filter(
    (run) => isRun(run) && dayOf(run) >= since && canSeeActivity(visibility, run),
  )
  const last = runs.at(-1)
  // Without a visible run there are two different answers: training that isn't shared at all, and
  // shared training in which nothing turned up in four weeks.
  if (!last)
    return visibility.training === 'NONE'
      ? [`${name}的训练我看不到。`, '[做：直接问一句最近练得怎么样]。']
      : [`${name}最近四周没有能看到的跑步记录。`, '[做：发个消息问问]，也许只是表没同步。']
  const week = runs.filter((run) => dayOf(run) >= mondayOf(today))
  // Rounds after adding up: two runs of 5.4 km give 11, not 5 + 5.
  const km = (some: typeof runs) => Math.round(sumOf(some.map(kilometresOf)))
  // The week starts on Monday and so lies within the four weeks; its runs are counted in both
  // figures. With MATCHED visibility the text adds that the numbers are only part of the picture.
  return [
    `${name}这周跑了 ${week.length} 次，${km(week)} 公里；最近四周 ${runs.length} 次，${km(runs)} 公里。`,
    `最近一次是${dayText(dayOf(last), today)}，${kilometresOf(last).toFixed(1)} 公里。${
      visibility.training === 'MATCHED' ? '我只看得到跟团队课有关的。' : ''
    }`,
    '[做：想知道累不累，当面问最准]。',
  ]
}

/** Runs count as similar if their distances differ by at most this share. */
const ALIKE = 0.2

/** A teammate's activity, or one of the runner's own that isn't a run, such as strength training */
function ofActivity({ world, userId, today, parsed }: Glance, about: CoachContextRef) {
  const found = activityIn(world, userId, about)
  // Within a team the runner is told that the activity can't be seen any more; without a team null
  // leaves the answer to the script.
  if (!found) return about.teamId ? ['这次跑步看不到了。', '[做：想知道跑得怎么样，当面问最准]。'] : null
  const {
    isRun: isOfRun,
    date,
    name: title,
    distanceKm,
    durationSeconds,
    heartRate,
    fastestKmSeconds,
    activityType,
  } = found.entry
  const pace = found.entry.paceSecondsPerKm
  // The runner's own activity is answered only if it isn't a run and has a duration to tell.
  // Everything after this block is about somebody else's.
  if (found.ownerId === userId) {
    if (isOfRun || !durationSeconds) return null
    return [
      `${dayText(date, today)}的「${title}」练了 ${Math.round(durationSeconds / 60)} 分钟。`,
      ...(normalizeSportType(activityType) === 'STRENGTH'
        ? ['重量和次数都在这次的记录里。第二天酸得下楼费劲，下次每组少两下；一点不酸，再加一组。']
        : ['不占跑量，心肺一样在练。第二天腿沉，跑步就慢一点。']),
    ]
  }
  const name = nameOf(world, found.ownerId) ?? '这位队友'
  // Distance and pace are both needed below, for the facts, the comparison and the fastest
  // kilometre, so the answer ends here if either is missing.
  if (!distanceKm || !pace) return [`${name}这次没记下距离，我说不出快慢。`, '[做：当面问一句累不累]。']
  const facts = [
    `${distanceKm.toFixed(1)} 公里`,
    paceText(pace),
    heartRate && `平均心率 ${Math.round(heartRate)}`,
  ]
  const what = `${name}${dayText(date, today)}跑了 ${facts.filter(Boolean).join('，')}。`
  if (parsed.turn === 'compare') {
    // Takes the runner's latest run of similar length, not the closest match: for a teammate's 10
    // km anything from 8 to 12 km qualifies.
    const own = diaryOf(world, userId)
      .activities.map(({ item }) => activityEntryFromRecord(item))
      .filter((run) => run.isRun && run.distanceKm && Math.abs(run.distanceKm / distanceKm - 1) <= ALIKE)
      .at(-1)
    // Covers two cases at once: no similar run, and one without a pace.
    if (!own?.paceSecondsPerKm) return [what, '你最近没有跑过差不多长的，先不比。']
    return [
      what,
      `你最近差不多长的一次是${dayText(own.date, today)}，${own.distanceKm!.toFixed(1)} 公里，${paceText(own.paceSecondsPerKm)}。`,
      '[做：各跑各的心率]，别追他的配速。',
    ]
  }
  // Paces are seconds per kilometre, so smaller is faster: an average of 330 and a fastest
  // kilometre of 310 read as 20 seconds faster.
  return [
    what,
    fastestKmSeconds
      ? `最快一公里 ${paceText(fastestKmSeconds)}，比全程平均快 ${Math.round(pace - fastestKmSeconds)} 秒。`
      : '每公里的快慢没记下来。',
    '[做：想知道累不累，当面问最准]。',
  ]
}

/**
 * Before the day it tells sign-ups and the plan; from the day itself on it tells who has trained.
 */
function ofSession(glance: Glance, { teamTrainSetId }: CoachContextRef) {
  const { world, userId, today } = glance
  const found = ownTeamSession(world, userId, teamTrainSetId!)
  if (!found) return null
  const { details, date } = found.session
  const progress = summarizeMemberProgress(withMemberProgress(world, userId, found.team)(found.session), [])
  const plan = [details?.name, details?.location, details?.description].filter(Boolean).join('。')
  const { total, completion } = progress
  // The warning matters only while the session can still be attended, so it is left out for past
  // dates.
  const warning = date < today || mayRun(glance) ? [] : ['你现在不能跑，到那天还没好就不去。']
  if (date > today) return [...warning, `${total} 个人报了名，还没到这天。`, `安排是：${plan}`]
  // Everybody who isn't pending counts as having trained. The team's percentage is a separate
  // figure and is omitted when completion is null.
  const done = total - memberCountOf(progress, 'pending')
  const share = completion === null ? '' : `，全队完成 ${floorPercent(completion)}%`
  return [...warning, `${total} 个人里 ${done} 个练了${share}。`, `安排是：${plan}`]
}

/**
 * Kinds that aren't listed give null through the optional call in subjectAnswer.
 */
const SUBJECTS: Partial<Record<CoachContextRef['kind'], typeof ofActivity>> = {
  ACTIVITY: ofActivity,
  TEAM_MEMBER: ofMember,
  TEAM_PLAN: ofSession,
}

/** Null if the script itself answers, as it does for 组间歇多久 and for the runner's own run */
export const subjectAnswer = (
  glance: Glance,
  about: CoachContextRef,
  { needsRecords, ofRun, tells, id }: Script,
): string[] | null =>
  (needsRecords ?? ofRun ?? tells) || id === 'cannot-here'
    ? (SUBJECTS[about.kind]?.(glance, about) ?? null)
    : null
