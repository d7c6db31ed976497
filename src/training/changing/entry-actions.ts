/*
 * Carries out the changes a runner can make to calendar entries: deleting, pairing, hiding,
 * merging and taking apart. The functions at the top talk to the service and work out what really
 * happened when an answer is empty, lost or says that the record is gone.
 * `useCalendarEntryActions` wraps them in `useWrite`, which yields null on failure, and puts the
 * confirmation dialog in front of destructive operations. Pairing goes through `useRecordLink`
 * instead, and success toasts appear only after the write has succeeded.
 */
import type { TrainResult, TrainResultItem, TrainSet } from '@/lib/api/records'
import { athleteProfileApi, profileKey } from '@/lib/api/profile'
import { scheduleApi } from '@/lib/api/schedule'
import { disableShareLink } from '@/lib/api/shares'
import { teamScheduleApi } from '@/lib/api/team-schedule'
import { useConfirmDialog, type ConfirmRequest } from '@/lib/confirm'
import {
  answerWith,
  businessCodeOf,
  dataOf,
  EMPTY_ANSWER,
  unwrapEnvelope,
  type ApiEnvelope,
} from '@/lib/requests/envelope'
import { useWrite } from '@/lib/requests/write'
import { runnerId } from '@/lib/session'
import { todayKey, type DateKey } from '@/lib/time'
import { toast } from '@/lib/toast'
import { rememberUnlinked } from '../days/unlinked'
import type { PlanEntry } from '../entries/entries'
import { positiveId } from '../entries/plan-match'
import { invalidateTraining } from '../reading'
import { bulkDeleteDescription } from './batch-selection'
import { useRecordLink } from './run-links'
import { ACTIVITY_CHANGE_TEXTS, CHANGE_FAILED_TEXT, PLAN_CHANGE_TEXTS } from './schedule-errors'

type Undo = () => unknown

const HIDING: ConfirmRequest = {
  title: '仅自己可见？',
  description: '团队资料、排行、日历、计划完成状态和团队 AI 分析里不再有这条训练，分享链接也会失效。',
  confirmText: '设为仅自己可见',
}

/** The undo button of a toast */
export const undoToastOptions = (undo?: Undo) => (undo ? { action: { label: '撤销', onClick: undo } } : {})

/** A refusal with `code` counts as success, because the record is already gone. */
async function removeUnlessGone(removal: Promise<ApiEnvelope>, code: string): Promise<ApiEnvelope> {
  try {
    // An empty answer is passed on as it is, because it proves neither success nor refusal;
    // callers compare it with `EMPTY_ANSWER` and check for themselves.
    const answer = await removal
    return answer === EMPTY_ANSWER ? answer : unwrapEnvelope(answer)
  } catch (failure) {
    // Any other failure is thrown again, so that a lost connection isn't taken for a deletion.
    if (businessCodeOf(failure) !== code) throw failure
    return answerWith(null)
  }
}

/** Deletes a race before its goal: if the goal is left over, the runner can still delete it in their profile. */
async function deleteSession(id: number, goalId?: string | number | null): Promise<ApiEnvelope> {
  const answer = await removeUnlessGone(scheduleApi.deleteTrainSet(id, runnerId.value), 'trainset-not-found')
  // After an empty answer the goal is touched only once the session is known to be gone; otherwise
  // a race could remain without its goal.
  if (!goalId || (answer === EMPTY_ANSWER && !(await isSessionGone(id)))) return answer
  await removeUnlessGone(
    athleteProfileApi.undoGoalChange(String(goalId), null),
    'training-goal-not-found',
  ).catch(() => toast.error('比赛已删除，目标没删掉，请到训练档案里删'))
  // A goal that couldn't be deleted has only caused a toast, so the result still tells of the race
  // alone.
  return answer
}

/**
 * Asks the service which of the given sessions remain; an empty list means that this one is gone.
 */
export async function isSessionGone(id: number): Promise<boolean> {
  const data = await dataOf(scheduleApi.removalRemaining([id], []))
  return !data.trainSetIds.length
}

/** The activity into which these activities were merged; undefined if they weren't */
async function findMerged(ids: readonly number[], days: readonly DateKey[]) {
  // Sorts a copy, as the days may come in any order: 2026-12-21 and 2026-12-20 give a range from
  // the 20th to the 21st. At least one day is required.
  const inOrder = [...days].sort()
  const range = { dateFrom: inOrder[0]!, dateTo: inOrder.at(-1)!, userId: runnerId.value! }
  const { trainResults } = await dataOf(scheduleApi.querySchedule(range))
  const merged = trainResults.find(({ trainResult }) => {
    const parts = trainResult.nativeMetricsJson?.merge?.trainResultIds
    // The parts must be the same set in any order: for ids 1 and 2, the parts 2 and 1 match, but
    // 1, 2 and 3 fail on the length.
    return parts?.length === ids.length && parts.every((id) => ids.includes(id))
  })
  // Wrapped like an answer of the service, so that `mergeActivities` reads the id the same way in
  // both cases.
  return merged && answerWith(merged)
}

async function isActivityGone(id: number): Promise<boolean> {
  // Only the refusal that names a missing record counts as gone. Other failures are thrown,
  // because they leave the question open.
  try {
    unwrapEnvelope(await scheduleApi.getTrainResultById(id))
    return false
  } catch (failure) {
    if (businessCodeOf(failure) === 'train-result-not-found') return true
    throw failure
  }
}

/**
 * What can be done with the entries of the training lists. The runner is asked before an entry is deleted or hidden.
 * Each operation shows why it failed, and returns false or null if it failed or the runner declined. After a success,
 * the caller has to call `invalidateTraining`.
 */
export function useCalendarEntryActions() {
  const { confirm } = useConfirmDialog()
  const isWanted = (question: ConfirmRequest) => confirm({ ...question, variant: 'destructive' })

  const common = {
    failed: CHANGE_FAILED_TEXT,
    parallel: true,
    /** If the record was deleted elsewhere, the lists are read again. */
    onFailed: (failure: unknown) =>
      /^(train-result|trainset)-not-found$/.test(businessCodeOf(failure)) && invalidateTraining(),
  }
  const ofPlan = { ...common, texts: PLAN_CHANGE_TEXTS }
  const ofActivity = { ...common, texts: ACTIVITY_CHANGE_TEXTS }
  const { write: removeSession } = useWrite(deleteSession, {
    ...ofPlan,
    // The profile is affected only if a goal is deleted along with the session, so the second
    // argument of `deleteSession` decides.
    touches: (_, ...[, goalId]) => (goalId ? [profileKey] : []),
    isDone: ([id]) => isSessionGone(id),
  })
  const { write: removeTeamSession } = useWrite(
    (id: number) => removeUnlessGone(teamScheduleApi.deleteTeamTrainSet(id), 'trainset-not-found'),
    ofPlan,
  )
  const { write: removeSessions } = useWrite(scheduleApi.deleteTrainSets, ofPlan)
  // Linking brings its own texts, so it shares only the handler for failures.
  const { link, unlink } = useRecordLink(common.onFailed)
  async function deleteWithLink(id: number) {
    // The link goes first: if disabling it fails, the record is kept and the deletion can be tried
    // again.
    await disableShareLink('activity', id)
    return scheduleApi.deleteTrainData(id)
  }
  const { write: removeActivity, isSending: isDeletingActivity } = useWrite(deleteWithLink, {
    ...ofActivity,
    isDone: ([id]) => isActivityGone(id),
  })
  async function setVisibility(id: number, visibility: TrainResult['visibility']) {
    // The share link is disabled before the activity is hidden, so a failure here leaves the
    // visibility unchanged. Showing the activity again doesn't bring the link back.
    if (visibility === 'PRIVATE') await disableShareLink('activity', id)
    return scheduleApi.updateTrainResultVisibility(id, visibility)
  }
  const { write: updateVisibility } = useWrite(setVisibility, ofActivity)
  const { write: join } = useWrite(
    (ids: number[], _days: readonly DateKey[]) => scheduleApi.mergeTrainData(ids),
    {
      ...ofActivity,
      needsRecord: true,
      // The days aren't sent with the merge; they are an argument only so that this search knows
      // which dates to look through.
      findSent: ([ids, days]) => findMerged(ids, days),
    },
  )
  const { write: takeApart } = useWrite(scheduleApi.unmergeTrainData, { ...ofActivity, needsRecord: true })

  async function deletePlan(
    { id, date, details }: TrainSet,
    question: ConfirmRequest = { title: '确认删除', description: '删除该训练计划？' },
  ): Promise<boolean> {
    // Only a race of today or later takes its goal along. If today is 2026-05-10, a race dated
    // 2026-05-09 passes null and its goal stays.
    const goalId = date.slice(0, 10) >= todayKey() ? details?.raceGoalId : null
    const wording = goalId ? { ...question, description: '删除这场比赛？比赛目标会一并删除。' } : question
    return (await isWanted(wording)) && (await removeSession(id, goalId)) !== null
  }

  async function deleteTeamPlan({ id }: TrainSet): Promise<boolean> {
    const description = '删除该团队训练？成员日历上的该课也将移除。'
    return (await isWanted({ title: '确认删除', description })) && (await removeTeamSession(id)) !== null
  }

  /** Returns how many were deleted; null if there were none to delete, the runner declined, or it failed. */
  async function deletePlans(ids: readonly number[]): Promise<number | null> {
    const count = ids.length
    // Without ids there is nothing to ask, so no dialog opens.
    if (!count) return null
    const question = {
      title: `删除 ${count} 节计划？`,
      description: bulkDeleteDescription(count),
      confirmText: `删除 ${count} 节`,
    }
    if (!(await isWanted(question))) return null
    const answer = await removeSessions([...ids])
    if (!answer) return null
    // If three were chosen and the service reports 2, the result is 2; without a number it is 3.
    return typeof answer.data === 'number' ? answer.data : count
  }

  async function deleteActivity(
    id: number,
    question: Partial<ConfirmRequest> = { description: '删除该训练记录？删除后无法恢复。' },
  ): Promise<boolean> {
    // Checked before the dialog, so that the runner isn't asked about a record that can't be
    // addressed.
    if (!positiveId(id)) {
      toast.error('记录 ID 无效，请刷新重试')
      return false
    }
    // A caller's question may replace the title as well, since it is spread last.
    if (!(await isWanted({ title: '确认删除', ...question }))) return false
    return (await removeActivity(id)) !== null
  }

  async function pairActivityWithPlan(
    { source, id }: Pick<PlanEntry, 'source' | 'id'>,
    activityId: number,
    undo?: Undo,
  ): Promise<boolean> {
    // `link` takes personal and team sessions in separate places: team session 7 becomes null and
    // 7, personal session 7 becomes 7 and null.
    const [personalId, teamId] = source === 'team' ? [null, id] : [id, null]
    if (!(await link(personalId, [activityId], runnerId.value, teamId))) return false
    toast.success('已配对到计划', undoToastOptions(undo))
    return true
  }

  /** For personal and team plans alike */
  async function unpairActivity(planId: number, activityId: number, undo?: Undo): Promise<boolean> {
    if (!(await unlink(planId, [activityId], runnerId.value))) return false
    // Remembered only after the service has unlinked them. The activity comes first here, unlike
    // in this method's own parameters.
    rememberUnlinked(activityId, planId)
    toast.success('已解除配对', undoToastOptions(undo))
    return true
  }

  async function changeVisibility(
    activityId: number,
    visibility: TrainResult['visibility'],
  ): Promise<boolean> {
    const isHidden = visibility === 'PRIVATE'
    // Only hiding needs consent; making an activity visible to the team happens at once.
    if (isHidden && !(await isWanted(HIDING))) return false
    if (!(await updateVisibility(activityId, visibility))) return false
    toast.success(isHidden ? '已设为仅自己可见' : '已设为团队可见')
    return true
  }

  /** Returns the id of the merged activity. */
  const mergeActivities = async (ids: readonly number[], days: readonly DateKey[]): Promise<number | null> =>
    (await join([...ids], days))?.data.trainResult.id ?? null

  /** Returns the activities from which this one was merged. */
  const unmergeActivity = async (id: number): Promise<TrainResultItem[] | null> =>
    (await takeApart(id))?.data ?? null

  return {
    deletePlan,
    deleteTeamPlan,
    deletePlans,
    deleteActivity,
    isDeletingActivity,
    pairActivityWithPlan,
    unpairActivity,
    changeVisibility,
    mergeActivities,
    unmergeActivity,
  }
}
