import type {
  TeamPlanGroups,
  TeamPlanVariant,
  TrainSet,
  TrainSetDetails,
  TrainTaskNode,
} from '@/lib/api/records'
import { knownValueOrNull, trimmedText } from '@/lib/checks'
import type { PlanSlot } from '@/training/plan/plan-pickers'
import { sessionTimeAndPlace } from '@/training/workout/time-place'
import { clearOutdatedNotes } from '../plan-edit/plan-form'
import { isSameTrainTask } from '../run/task-nodes'
import { normalizedTask } from '../tree/stored-tree'

/** What a team's session has beyond a personal one: when and where to meet, who takes part, and what each group does */

export interface PlanGroup {
  id: string
  name: string
  /** Null means the same as the previous group's */
  task: TrainTaskNode | null
}

export interface TeamForm {
  session: PlanSlot
  /** HH:MM; only counts if `session` is `TIME` */
  time: string
  location: string
  /** Members who weren't invited can join, too. */
  isOpen: boolean
  /** For a session without groups; null invites everybody who is expected to come. */
  people: number[] | null
  /** None, or at least two */
  groups: PlanGroup[]
  /** User id → group id */
  assignments: Record<string, string>
}

/** The name of a session in groups, unless the planner gives it another */
export const GROUP_SESSION_NAME = '分组训练'

export const newTeamForm = (): TeamForm => ({
  session: 'UNSPECIFIED',
  time: '07:00',
  location: '',
  isOpen: false,
  people: null,
  groups: [],
  assignments: {},
})

function slotOf(details: TrainSetDetails): Pick<TeamForm, 'session' | 'time'> {
  const { time } = sessionTimeAndPlace({ ...details, slot: null })
  if (time) return { session: 'TIME', time }
  const slot = trimmedText(details.slot).toUpperCase()
  return { session: knownValueOrNull(['AM', 'PM'], slot) ?? 'UNSPECIFIED', time: '07:00' }
}

export function teamFormOf({ details, engagedUsers }: TrainSet): TeamForm {
  const { variants = [], assignments = {} } = details?.teamPlanGroups ?? {}
  return {
    ...slotOf(details ?? {}),
    location: details?.location ?? '',
    isOpen: details?.openToTeamJoin !== false,
    people: engagedUsers ?? null,
    groups: variants.map(({ id, name, details: own }) => ({ id, name, task: own.trainTask ?? null })),
    assignments: { ...assignments },
  }
}

const LONGEST_NAME = 2

/** Null if the name is empty, too long or taken */
export function validGroupName(text: string, others: readonly string[]): string | null {
  const name = text.trim()
  const isFree = others.every((other) => other.trim().toLowerCase() !== name.toLowerCase())
  return name && [...name].length <= LONGEST_NAME && isFree ? name : null
}

const LETTERS = Array.from({ length: 26 }, (_, index) => String.fromCharCode(65 + index))
/** Undefined if all letters are taken */
export const nextGroupName = (groups: readonly PlanGroup[]) =>
  LETTERS.find((letter) => groups.every(({ name }) => name.toUpperCase() !== letter))

// ---- What is sent ----

export interface GroupWithTask extends PlanGroup {
  task: TrainTaskNode
}

export function groupsPayload(
  groups: readonly GroupWithTask[],
  assignments: Record<string, string>,
  { activityType, conditioningKind }: TrainSetDetails,
  stored: readonly TeamPlanVariant[] = [],
): TeamPlanGroups {
  return {
    variants: groups.map(({ id, name, task }) => {
      const before = stored.find((variant) => variant.id === id)?.details
      const isUntouched = isSameTrainTask(normalizedTask(before?.trainTask), normalizedTask(task))
      const trainTask = isUntouched ? before!.trainTask : task
      return {
        id,
        name,
        details: {
          ...before,
          setType: 'GROUP',
          activityType,
          conditioningKind,
          name,
          trainTask,
          ...clearOutdatedNotes(before, activityType, trainTask ?? null),
        },
      }
    }),
    assignments: Object.fromEntries(
      Object.entries(assignments).filter(([, groupId]) => groups.some(({ id }) => id === groupId)),
    ),
  }
}

export const timeAndPlacePayload = ({ session, time, location, isOpen }: TeamForm): TrainSetDetails => ({
  slot: session === 'AM' || session === 'PM' ? session : null,
  scheduledTime: session === 'TIME' ? time : null,
  location: location.trim() || null,
  openToTeamJoin: isOpen,
})
