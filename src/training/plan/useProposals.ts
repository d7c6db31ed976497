/*
 * Holds the proposed sessions from today on and sends the runner's decisions about them: confirm,
 * withdraw or undo. Each action first takes the days it concerns from the current proposals, then
 * writes, and stops there if the write yields no answer. After a success it invalidates the
 * training of those days and shows a toast; after a failure it invalidates all training. Week and
 * whole-plan confirmations share `confirmDays`, and these and single confirmations end in
 * `toastConfirmed`, which offers the undo.
 */
import { computed } from 'vue'
import { useToday } from '@/lib/account/clock'
import { dataOf, unwrapEnvelope } from '@/lib/requests/envelope'
import type { ErrorTexts } from '@/lib/requests/errors'
import {
  aiPlanApi,
  PLAN_UNDO_ERROR_TEXTS,
  planKeys,
  planProposalApi,
  type ConfirmedSessions,
  type PlanProposal,
} from '@/lib/api/generated-plans'
import { useRead } from '@/lib/requests/read'
import { isRemovedFrom, useWrite } from '@/lib/requests/write'
import { useConfirmDialog } from '@/lib/confirm'
import { trackEvent } from '@/lib/telemetry'
import type { DateKey } from '@/lib/time'
import { toast } from '@/lib/toast'
import { undoToastOptions } from '@/training/changing/entry-actions'
import { invalidateTraining } from '@/training/reading'
import { dateSpanText, firstProposalWeek } from './goals'
import { markConfirmed } from './confirmed-days'
import { loadProposals, proposalDay } from './proposals'

const CONFIRMED_NOTICE = 'plan-confirmed'
export const NOTHING_SCHEDULED_TEXT = '未写入安排，请稍后再试。'
const CONFIRM_TEXTS: ErrorTexts = {
  'historical-trainset': '日期已过，无法排入',
  'generated-plan-not-found': '计划已删除',
  'plan-proposal-not-found': '该课已处理',
}

/**
 * The proposed sessions of the coach's plans, which the runner confirms week by week, one by one or all at once, or
 * withdraws. In the calendar, the runner is asked before a week is confirmed; elsewhere they aren't.
 */
export function useProposals(source: 'library' | 'calendar') {
  const today = useToday()
  const { confirm } = useConfirmDialog()
  const { data, isFetched } = useRead(planKeys.proposals, loadProposals)
  const proposals = computed(() => (data.value ?? []).filter((one) => proposalDay(one) >= today.value))
  // Several sessions can fall on one day, so days are made unique before sorting. The plain text
  // sort is also the order in time, as date keys run from year to day.
  const daysOf = (planId: number): DateKey[] => {
    const own = proposals.value.filter(({ generatedPlanId }) => generatedPlanId === planId)
    return [...new Set(own.map(proposalDay))].sort()
  }

  // The sessions may have been confirmed or withdrawn elsewhere.
  const onFailed = () => invalidateTraining()
  /** A confirmation without an answer was carried out if none of its sessions is still proposed. */
  async function findConfirmed(isMeant: (one: PlanProposal) => boolean) {
    // The fresh list tells what is still proposed, while the count comes from the list already
    // held here, since confirmed sessions are missing from the fresh one. The result carries no
    // `trainSetIds`, so a confirmation recovered this way gets no undo action in its toast.
    const answer = unwrapEnvelope(await loadProposals())
    const confirmed = proposals.value.filter(isMeant).length
    return !answer.data.some(isMeant) && { ...answer, data: { confirmed } }
  }
  const confirming = useWrite(aiPlanApi.confirmGeneratedPlan, {
    failed: '确认失败，请重试',
    texts: CONFIRM_TEXTS,
    // Mirrors the arguments of the write: with a week, the sessions of the plan within its two
    // dates, both included; without one, all sessions of the plan.
    findSent: ([planId, week]) =>
      findConfirmed((one) => {
        const day = proposalDay(one)
        return one.generatedPlanId === planId && (!week || (day >= week.dateFrom && day <= week.dateTo))
      }),
    onFailed,
  })
  const confirmingOne = useWrite(planProposalApi.confirm, {
    failed: '确认失败，请重试',
    texts: CONFIRM_TEXTS,
    findSent: ([id]) => findConfirmed((one) => one.id === id),
    onFailed,
  })
  const discarding = useWrite(aiPlanApi.discardPlanProposals, {
    failed: '撤销失败，请重试',
    // Withdrawing a plan's proposals counts as done once no session of that plan is in a freshly
    // loaded list.
    isDone: async ([planId]) =>
      (await dataOf(loadProposals())).every((one) => one.generatedPlanId !== planId),
    onFailed,
  })
  const discardingOne = useWrite(planProposalApi.discard, {
    failed: '撤销失败，请重试',
    isDone: isRemovedFrom(loadProposals),
    onFailed,
  })
  const undoing = useWrite(aiPlanApi.undoGeneratedPlan, {
    failed: '撤销失败，请重试',
    texts: PLAN_UNDO_ERROR_TEXTS,
    onFailed,
  })
  // Any write under way makes `isBusy` true, so a new write belongs in this list too.
  const writes = [confirming, confirmingOne, discarding, discardingOne, undoing]

  // Takes the ids of the training sets that the confirmation created, not those of the proposals,
  // so it must be given the ids from that confirmation's answer.
  async function undo(planId: number, dates: readonly DateKey[], trainSetIds: readonly number[]) {
    if (!(await undoing.write(planId, trainSetIds))) return
    void invalidateTraining({ days: dates })
    toast.success('已撤销')
  }

  /** The toast replaces the previous one, so that only the last confirmation can be undone here. */
  async function toastConfirmed(
    text: string,
    planId: number,
    dates: readonly DateKey[],
    confirmed: ConfirmedSessions | null,
  ) {
    // Awaited, so that the days are marked and the toast appears after the invalidation has
    // finished.
    await invalidateTraining({ days: dates })
    markConfirmed(dates)
    const { trainSetIds = [] } = confirmed ?? {}
    const undoIt = undoToastOptions(trainSetIds.length ? () => undo(planId, dates, trainSetIds) : undefined)
    toast.success(text, { id: CONFIRMED_NOTICE, ...undoIt })
  }

  async function confirmDays(
    planId: number,
    dates: readonly DateKey[],
    week?: { from: DateKey; to: DateKey },
  ) {
    // Without a week the second argument is undefined, and the confirmation covers the whole plan.
    const answer = await confirming.write(planId, week && { dateFrom: week.from, dateTo: week.to })
    if (!answer) return
    const count = answer.data?.confirmed ?? 0
    // An answer can arrive without anything having been scheduled. The proposals are looked at
    // again after the invalidation: if one of the days is still proposed, the runner is told to
    // try later, otherwise that the sessions were already dealt with.
    if (!count) {
      await invalidateTraining({ days: dates })
      const isWaiting = daysOf(planId).some((day) => dates.includes(day))
      return void (isWaiting ? toast.error(NOTHING_SCHEDULED_TEXT) : toast.info('这些课已处理'))
    }
    const scope = week ? 'week' : 'all'
    trackEvent('plan_proposals_confirmed', { planId, count, source, scope })
    // The library names the span of dates, the calendar the number of sessions that the answer
    // reports.
    const text = source === 'library' ? `已确认 ${dateSpanText(dates)} 课表` : `已确认 ${count} 节课`
    await toastConfirmed(text, planId, dates, answer.data)
  }

  const weekOf = (planId: number) => firstProposalWeek(daysOf(planId), today.value)

  return {
    /** From today on */
    proposals,
    isKnown: isFetched,
    daysOf,
    /** The first week with proposed sessions of the plan */
    weekOf,
    isBusy: computed(() => writes.some(({ isSending }) => isSending.value)),

    // The default is worked out at the time of the call, so it is the plan's first proposed week
    // at that moment. Without proposed sessions there is no week and nothing happens.
    async confirmWeek(planId: number, week = weekOf(planId)) {
      if (!week) return
      const span = dateSpanText(week.dates)
      const question = {
        title: `确认 ${span}？`,
        description: `${span} 的课将追加进日历，不改动当天已有课；后续周次届时再确认。`,
        confirmText: '确认这一周',
      }
      // The order matters: in the library the first condition holds, so the dialog isn't opened.
      if (source === 'library' || (await confirm(question))) await confirmDays(planId, week.dates, week)
    },
    async confirmAll(planId: number, label: string) {
      // Taken before the question, so the dates named in the dialog are also the ones refreshed
      // and marked afterwards.
      const dates = daysOf(planId)
      const isAgreed = await confirm({
        title: `全部排入「${label}」？`,
        description: `${dateSpanText(dates)} 的课将追加进日历，不改动当天已有课。`,
        confirmText: '全部确认',
      })
      if (isAgreed) await confirmDays(planId, dates)
    },
    async confirmOne(proposal: PlanProposal) {
      const { id, generatedPlanId: planId } = proposal
      const answer = await confirmingOne.write(id)
      if (!answer) return
      trackEvent('plan_proposal_day_confirmed', { planId })
      await toastConfirmed('已排入日历', planId, [proposalDay(proposal)], answer.data)
    },

    async discard(planId: number) {
      // Read before the write, because the proposals may be gone from the list afterwards. The
      // toast counts days, not sessions: two sessions on one day count as 1.
      const days = daysOf(planId)
      if (!(await discarding.write(planId))) return
      void invalidateTraining({ days })
      toast.success(`已撤销 ${days.length} 天待确认`)
    },
    async discardOne(proposal: PlanProposal) {
      if (!(await discardingOne.write(proposal.id))) return
      void invalidateTraining({ days: [proposalDay(proposal)] })
      toast.success('已撤销')
    },
  }
}
