import { computed } from 'vue'
import { useToday } from '@/lib/account/clock'
import { unwrapEnvelope } from '@/lib/requests/envelope'
import type { ErrorTexts } from '@/lib/requests/errors'
import { aiPlanApi, planKeys, planProposalApi, type PlanProposal } from '@/lib/api/generated-plans'
import { useRead } from '@/lib/requests/read'
import { scheduleApi } from '@/lib/api/schedule'
import { useWrite } from '@/lib/requests/write'
import { useConfirmDialog } from '@/lib/confirm'
import { trackEvent } from '@/lib/telemetry'
import { shiftDateKey, todayKey, type DateKey } from '@/lib/time'
import { toast } from '@/lib/toast'
import { readTraining, trainingChanged } from '@/training/reading'
import { dateSpanText, firstProposalWeek } from './goals'
import { markConfirmed } from './confirmed-days'

const DAYS_AHEAD = 366
const CONFIRMED_NOTICE = 'plan-confirmed'
export const NOTHING_WRITTEN = '未写入安排，请稍后再试。'
const CONFIRM_TEXTS: ErrorTexts = {
  'historical-trainset': '日期已过，无法排入',
  'generated-plan-not-found': '计划已删除',
  'plan-proposal-not-found': '该课已处理',
}

export const proposalDay = ({ date }: PlanProposal): DateKey => date.slice(0, 10)

/** The runner's own sessions on these days */
async function sessionsOn(dates: readonly DateKey[]): Promise<number[]> {
  const { soloTrainSets } = await readTraining({ dateFrom: dates[0]!, dateTo: dates.at(-1)! })
  return soloTrainSets.map(({ id }) => id)
}

/**
 * The days of the coach's plans that wait in the calendar in light pencil: confirmed week by week, one by one or all at
 * once, or taken back. A press is enough, and it can be undone.
 */
export function useProposals(source: 'library' | 'calendar') {
  const today = useToday()
  const { confirm } = useConfirmDialog()
  const { data } = useRead(planKeys.proposals, () =>
    planProposalApi.list({ dateFrom: todayKey(), dateTo: shiftDateKey(todayKey(), DAYS_AHEAD) }),
  )
  const proposals = computed(() => (data.value ?? []).filter((one) => proposalDay(one) >= today.value))
  const daysOf = (planId: number): DateKey[] => {
    const own = proposals.value.filter(({ generatedPlanId }) => generatedPlanId === planId)
    return [...new Set(own.map(proposalDay))].sort()
  }

  // It may have been confirmed or taken back elsewhere.
  const onFailed = () => trainingChanged()
  const confirming = useWrite(aiPlanApi.confirmGeneratedPlan, {
    failed: '确认失败，请重试',
    texts: CONFIRM_TEXTS,
    onFailed,
  })
  const confirmingOne = useWrite(planProposalApi.confirm, {
    failed: '确认失败，请重试',
    texts: CONFIRM_TEXTS,
    onFailed,
  })
  const discarding = useWrite(aiPlanApi.discardPlanProposals, { failed: '撤销失败，请重试', onFailed })
  const discardingOne = useWrite(planProposalApi.discard, { failed: '撤销失败，请重试', onFailed })
  const undoing = useWrite(
    async (planId: number, written: number[]) => {
      unwrapEnvelope(await scheduleApi.deleteTrainSets(written))
      return aiPlanApi.proposeGeneratedPlan(planId)
    },
    { failed: '撤销失败，请重试', onFailed },
  )
  const writes = [confirming, confirmingOne, discarding, discardingOne, undoing]

  async function undo(planId: number, dates: readonly DateKey[], written: number[]) {
    if (!(await undoing.write(planId, written))) return
    void trainingChanged({ days: dates })
    toast.success('已撤销')
  }

  /** `send` brings the days into the calendar and answers what is said of that; null when it has failed. */
  async function bringIn(
    planId: number,
    dates: readonly DateKey[],
    send: () => Promise<string | null>,
  ): Promise<void> {
    const before = await sessionsOn(dates).catch(() => null)
    const said = await send()
    if (said === null) return
    await trainingChanged({ days: dates })
    markConfirmed(dates)
    const now = before && (await sessionsOn(dates).catch(() => null))
    const written = now?.filter((id) => !before!.includes(id)) ?? []
    const action = { label: '撤销', onClick: () => void undo(planId, dates, written) }
    if (said === NOTHING_WRITTEN) toast.error(said)
    // Only what was confirmed last is taken back.
    else toast.success(said, { id: CONFIRMED_NOTICE, ...(written.length && { action }) })
  }

  const confirmDays = (planId: number, dates: readonly DateKey[], week?: { from: DateKey; to: DateKey }) =>
    bringIn(planId, dates, async () => {
      const answer = await confirming.write(planId, week && { dateFrom: week.from, dateTo: week.to })
      if (!answer) return null
      const count = answer.data?.confirmed ?? 0
      if (!count) return NOTHING_WRITTEN
      const scope = week ? 'week' : 'all'
      trackEvent('plan_proposals_confirmed', { planId, count, source, scope })
      return source === 'library' ? `已确认 ${dateSpanText(dates)} 课表` : `已确认 ${count} 节课`
    })

  const weekOf = (planId: number) => firstProposalWeek(daysOf(planId), today.value)

  return {
    /** From today on */
    proposals,
    daysOf,
    /** The first week in which something of the plan waits */
    weekOf,
    isBusy: computed(() => writes.some(({ isSending }) => isSending.value)),

    async confirmWeek(planId: number, week = weekOf(planId)) {
      if (week) await confirmDays(planId, week.dates, week)
    },
    async confirmAll(planId: number, label: string) {
      const dates = daysOf(planId)
      const isAgreed = await confirm({
        title: `全部排入「${label}」？`,
        description: `${dateSpanText(dates)} 的课将追加进日历，不改动当天已有课。`,
        confirmText: '全部确认',
      })
      if (isAgreed) await confirmDays(planId, dates)
    },
    confirmOne: (proposal: PlanProposal) =>
      bringIn(proposal.generatedPlanId, [proposalDay(proposal)], async () => {
        if (!(await confirmingOne.write(proposal.id))) return null
        trackEvent('plan_proposal_day_confirmed', { planId: proposal.generatedPlanId })
        return '已排入日历'
      }),

    async discard(planId: number) {
      const days = daysOf(planId)
      const answer = await discarding.write(planId)
      if (!answer) return
      void trainingChanged({ days })
      toast.success(`已撤销 ${answer.data?.deleted ?? 0} 天待确认`)
    },
    async discardOne(proposal: PlanProposal) {
      if (!(await discardingOne.write(proposal.id))) return
      void trainingChanged({ days: [proposalDay(proposal)] })
      toast.success('已撤销')
    },
  }
}
