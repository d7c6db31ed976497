/*
 * Turns a team's session into the sign-up that is posted for it. invitationOf splits the plan into
 * the sessions of its training groups, takes name, time and place from the first, and lets
 * summaryOf and paceGroupsOf compare them all. signupDetails and signupDraftOf both build on its
 * result: the first fills gaps with null or an empty list for display, the second leaves such
 * fields out.
 */
import type { TrainSet, TrainTaskNode } from '@/lib/api/records'
import type { SignupFields } from '@/lib/api/team-discussion'
import { trimmedText } from '@/lib/checks'
import { monthDayLabel, type DateKey } from '@/lib/time'
import { expandPlanVariants } from '@/training/entries/team-plans'
import { weekdayName } from '@/training/format'
import { quantityText } from '@/training/quantities'
import { sessionCardSummary } from '@/training/session/card'
import { plainSessionText } from '@/training/session/display'
import { sessionFacts } from '@/training/session/facts'
import { stepAmountText } from '@/training/session/texts'
import { isPlaceholderSessionName } from '@/training/workout/coach-words'
import { normalizeSportType, strengthCategoryLabel, type SportType } from '@/training/workout/sport'
import { taskTargetText, trainTaskShape } from '@/training/workout/targets'
import { childrenOf, isGroupNode, repeatCountOf } from '@/training/workout/tree'

/** The sign-up for a team's session, as it is posted in the team's discussion */
export type SignupDraft = Omit<SignupFields, 'startAt'> & { startAt?: string }

/**
 * The limit for a label decides whether a name is used as one at all, and group names are cut
 * without an ellipsis. The other texts go through shortened.
 */
const LONGEST = { title: 40, place: 60, note: 120, label: 6, step: 40, groupName: 12 }
/**
 * The two limits act differently: steps after the fifth are dropped, but with more than six groups
 * no group is listed.
 */
const MAX_STEPS = 5
const MAX_GROUPS = 6

const SPORTS: Record<SportType, string> = {
  RUN: '跑步',
  RIDE: '骑行',
  STRENGTH: '力量',
  SWIM: '游泳',
  OTHER: '训练',
}

function shortened(text: string, most: number): string {
  // Spreading splits the text by code points, so a cut can't halve a surrogate pair. The ellipsis
  // counts towards the limit: 41 characters with a limit of 40 become 39 and “…”.
  const characters = [...text]
  return characters.length > most ? `${characters.slice(0, most - 1).join('')}…` : text
}

// ---- What is trained ----

/** 主课 6 × 1000 米 */
function stepLine(node: TrainTaskNode) {
  const name = trimmedText(node.name)
  const repeats = repeatCountOf(node)
  const label = !isPlaceholderSessionName(name) && [...name].length <= LONGEST.label ? name : ''
  // A repeated group shows its headline, such as 8 × 400 米, or else its number of sets; a group
  // that runs once shows its amount.
  const amount = !isGroupNode(node)
    ? taskTargetText(node)
    : repeats > 1
      ? (trainTaskShape(node).headline ?? `${repeats} 组`)
      : stepAmountText(node)
  // Without an amount, a name that can't be a label, for example because it is too long, becomes
  // the text. With an amount, such a name is dropped.
  const text = amount || (label ? '' : name)
  // The result is a list so that flatMap in summaryOf can skip a step that has nothing to say.
  if (!text) return []
  return [{ label: label || (repeats > 1 ? '主课' : null), text: shortened(text, LONGEST.step) }]
}

/** The app gives this name to the group that holds all steps of an interval session. */
const FRAME_NAME = '间歇训练'

/** A group that only holds the steps together isn't a step itself. */
function topSteps(task: TrainTaskNode, planName: string): TrainTaskNode[] {
  const name = trimmedText(task.name)
  const isUnnamed = isPlaceholderSessionName(name) || name === FRAME_NAME || name === planName
  // A group that repeats is never opened, whatever its name, since its repeat count would be lost.
  const isMereFrame = repeatCountOf(task) === 1 && isUnnamed
  return isGroupNode(task) && isMereFrame ? childrenOf(task) : [task]
}

/**
 * Tasks are compared by their JSON text. Sessions without a task all give "null" and so count as
 * equal.
 */
const trainingOf = ({ details }: TrainSet) => JSON.stringify(details?.trainTask ?? null)

/**
 * Needs at least one session. Sport, place and description are those of the first; the steps are
 * used only if the sessions agree on them.
 */
function summaryOf(sessions: readonly TrainSet[]) {
  const { activityType, conditioningKind, location, name, description, trainTask } =
    sessions[0]!.details ?? {}
  // If the training groups run different sessions, there are no common steps.
  const task = new Set(sessions.map(trainingOf)).size === 1 ? trainTask : null
  const sport = normalizeSportType(activityType)
  const sportWord = (sport === 'OTHER' && strengthCategoryLabel(conditioningKind)) || SPORTS[sport]
  const isInterval = task && trainTaskShape(task, { activityType }).shape === 'interval'
  const groups = new Set(
    sessions.map(({ details }) => trimmedText(details?.trainingGroupName)).filter(Boolean),
  )
  // The cut comes last, so steps without a text don't use up any of the five places.
  const steps = task ? topSteps(task, trimmedText(name)).flatMap(stepLine).slice(0, MAX_STEPS) : []
  const { whole } = sessionFacts({ trainTask: task, activityType })
  // A single step gets no total, as it already states its own amount.
  const total = steps.length > 1 && whole && quantityText(whole)
  const note = shortened(plainSessionText(description), LONGEST.note)
  // Fields without a value are left out, not set to null: signupDetails relies on this to keep its
  // defaults, and the draft to stay free of empty fields.
  return {
    ...(activityType && { activity: sportWord + (isInterval ? ' · 间歇' : '') }),
    format: [location && '线下集合', groups.size > 1 ? `按配速分 ${groups.size} 组` : '全队一起']
      .filter(Boolean)
      .join(' · '),
    ...(steps.length && { steps }),
    ...(total && { total }),
    ...(note && { note }),
  }
}

// ---- When, where and in which groups ----

const HALVES: Record<string, string | undefined> = { AM: '上午', PM: '下午' }

/** A team's times are in China's time zone. */
const startOf = (date: DateKey, time: string | null | undefined) =>
  /^\d\d:\d\d$/.test(time ?? '') ? `${date}T${time}:00+08:00` : null

function paceGroupsOf(sessions: readonly TrainSet[]) {
  const groups = sessions.flatMap(({ details }) => {
    // The cut comes before the comparison below, so two names that differ only after the 12th
    // character count as the same and no groups are listed.
    const name = trimmedText(details?.trainingGroupName).slice(0, LONGEST.groupName)
    return name ? [{ name, pace: sessionCardSummary(details).pace }] : []
  })
  const areDistinct = new Set(groups.map(({ name }) => name)).size === groups.length
  return areDistinct && groups.length > 1 && groups.length <= MAX_GROUPS ? groups : null
}

/** When, where and in which groups a team's session takes place, and what is trained */
export function invitationOf(plan: TrainSet) {
  const sessions = expandPlanVariants(plan)
  const { slot, scheduledTime, location, ...details } = sessions[0]!.details ?? {}
  // Drops a time of day that may follow the date, since startOf appends its own.
  const date = plan.date.slice(0, 10)
  const name = trimmedText(details.name) || '团队训练'
  // An exact time wins over the half of the day. It ends up right after the weekday in the title,
  // where dateInTitle in model.ts reads it back.
  const time = scheduledTime || HALVES[slot ?? ''] || null
  /** 3月7日 周六 上午 */
  const when = [monthDayLabel(date), weekdayName(date), time].filter(Boolean).join(' ')
  // The title is cut at its end, so the day in front survives. A session with just 上午 or 下午 gets
  // no startAt, because startOf needs hours and minutes.
  return {
    name,
    time,
    when,
    title: shortened(`${when} ${name}`, LONGEST.title),
    startAt: startOf(date, scheduledTime),
    place: shortened(trimmedText(location), LONGEST.place) || null,
    paceGroups: paceGroupsOf(sessions),
    training: summaryOf(sessions),
  }
}

/** What a sign-up shows of its session */
export function signupDetails(plan: TrainSet) {
  const { title, startAt, place, training } = invitationOf(plan)
  const nothing = { activity: null, steps: [], total: null, note: null }
  // The order matters: training comes last and replaces the defaults it has values for.
  return { title, startAt, place, ...nothing, ...training }
}

export function signupDraftOf(plan: TrainSet, now = Date.now()): SignupDraft {
  const { title, startAt, place, paceGroups, training } = invitationOf(plan)
  // A start that has passed is left out, but the title still names the day.
  return {
    title,
    teamTrainSetId: plan.id,
    ...training,
    ...(startAt && Date.parse(startAt) > now && { startAt }),
    ...(place && { placeName: place }),
    ...(paceGroups && { paceGroups }),
  }
}
