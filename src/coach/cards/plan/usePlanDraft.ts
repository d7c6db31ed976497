/*
 * Reads a drafted plan, holds what the runner chooses for it, and applies or rejects it. The
 * record from the service is parsed into `draft`, from which `useChoices` takes its first values
 * and later builds the question and the body. Applying asks first, writes, then announces the
 * change of training; rejecting asks, writes and reads the draft again. Both writes share their
 * handling of failures and can find out from the draft's status whether a lost request got
 * through.
 */
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { unwrapEnvelope } from '@/lib/api/envelope'
import { aiPlanApi } from '@/lib/api/generated-plans'
import { useRead } from '@/lib/api/read'
import { TRAINING } from '@/lib/api/schedule'
import { useWrite } from '@/lib/api/write'
import { useConfirmDialog, type ConfirmRequest } from '@/lib/confirm'
import { trackEvent } from '@/lib/telemetry'
import type { DateKey } from '@/lib/time'
import { toast } from '@/lib/toast'
import { trainingChanged } from '@/training/reading'
import { readSameDaySessions, type SameDaySession } from '../removal/removal'
import { adjustmentFault, asProposed, sessionOverrides, type Adjustment } from './adjustments'
import { SCOPE_TEXTS } from './day-changes'
import { readPlanDraft, type PlanDraft } from './plan-draft'
import { openSessionsOn, useTakingBack } from './useTakingBack'

const ADDS = '确认后，这几节课会加进课表。同一天已经排好的课不会被改动或删掉，新的课排在它后面。'
const REPLACES =
  '确认后，这份计划会排进课表，日历和记录页里都能看到。这几天里还没练的课会被这份计划换掉——包括其他版本生成的 AI 课程，你自己排的也一样；已经练过的不会动。'
const SINGLE_REPLACES = '这节课将替换掉这天里还没练的课（含其他 AI 课及自排课）；已经练过的不会动。'
const SINGLE_ADDS = '这节课将加进课表，当天已排好的课不会被改动或删掉。'

/**
 * Takes the place of an answer that was lost. Its data is null, so `apply` then finds no created
 * sessions, and no way back is remembered.
 */
const GONE_BEFORE = { code: 200, data: null }

/** What the runner chooses before a draft is applied. A newer reading of it leaves that alone. */
function useChoices(draft: () => PlanDraft | undefined) {
  const dates = ref<readonly DateKey[]>([])
  const replaces = ref(false)
  const adjustment = reactive<Adjustment>({ reps: '', paceRange: '', recoveryMode: '' })
  // Watches whether there is a draft, not the draft itself: reading it again yields a new object
  // but the same `true`, so the runner's choices stay. `immediate` covers a draft that is there
  // from the start.
  watch(
    () => draft() !== undefined,
    () => {
      const { changes, adjustable } = draft() ?? {}
      dates.value = changes?.days.map(({ date }) => date) ?? []
      if (adjustable) Object.assign(adjustment, asProposed(adjustable))
    },
    { immediate: true },
  )

  function bodyOf({ changes, single, adjustable }: PlanDraft) {
    // Goes through the draft's days, not the chosen dates, so the order is the draft's: with days
    // 10, 12 and 14, choosing 14 and then 10 sends 10, 14. A chosen date that the draft no longer
    // has drops out.
    if (changes)
      return { dates: changes.days.flatMap(({ date }) => (dates.value.includes(date) ? date : [])) }
    const overrides = sessionOverrides(adjustable, adjustment)
    if (single) return { ...overrides, replaceExisting: replaces.value }
    // Undefined if nothing differs, so that no empty object is sent.
    return Object.keys(overrides).length ? overrides : undefined
  }
  function questionFor({ changes, single, isTranscribed }: PlanDraft): ConfirmRequest {
    if (changes) {
      const { question, effect, apply } = SCOPE_TEXTS[changes.scope]
      return { title: question, description: effect(dates.value.length), confirmText: apply }
    }
    const ofSingle = replaces.value ? SINGLE_REPLACES : SINGLE_ADDS
    const description = single ? ofSingle : isTranscribed ? ADDS : REPLACES
    return { title: '应用这份训练计划？', description, confirmText: '应用到课表' }
  }
  // Also true while there is no draft; `apply` itself returns early then.
  const isReady = computed(() => {
    const { changes, adjustable } = draft() ?? {}
    if (changes) return dates.value.length > 0
    return !adjustable || !adjustmentFault(adjustable, adjustment)
  })
  return { dates, replaces, adjustment, isReady, bodyOf, questionFor }
}

/** A drafted plan, and what the runner makes of it. Any change of training may concern it, also one by the coach. */
export function usePlanDraft(planId: () => number | string) {
  // The id becomes a string in the key, so 7 and '7' share one entry.
  const { data, error, refetch } = useRead(
    () => [TRAINING, 'generated-plan', String(planId())],
    () => aiPlanApi.getGeneratedPlan(planId()),
  )
  const { confirm } = useConfirmDialog()
  const draft = computed(() => data.value && readPlanDraft(data.value))
  const choices = useChoices(() => draft.value)

  /** After a lost answer the service knows what became of it. */
  const becameOf = (status: string) => async () => {
    // Asks the service directly, because the draft held here may date from before the request.
    const { data: record } = unwrapEnvelope(await aiPlanApi.getGeneratedPlan(planId()))
    return record.status?.toUpperCase() === status ? GONE_BEFORE : null
  }
  // A failure may mean that the draft was decided elsewhere, so it is read again.
  const common = { quiet: true, onFailed: () => refetch() }
  const applying = useWrite(aiPlanApi.applyGeneratedPlan, {
    failed: '应用失败，请重试。',
    findLost: becameOf('APPLIED'),
    ...common,
  })
  const rejecting = useWrite(aiPlanApi.rejectGeneratedPlan, {
    failed: '放弃失败，请重试。',
    findLost: becameOf('REJECTED'),
    ...common,
  })

  /** Sessions that stand beside those of the plan since it was applied */
  const others = shallowRef<readonly SameDaySession[]>([])

  const takingBack = useTakingBack(planId())

  // Does nothing without a draft or the runner's consent. The steps after the write run only if it
  // succeeded.
  async function apply() {
    if (!draft.value || !(await confirm(choices.questionFor(draft.value)))) return
    const day = draft.value.single && draft.value.weeks[0]?.days[0]?.date
    // Must be read before the write, which may remove these sessions. An empty list means that
    // nothing is replaced, null that the reading failed; a failed reading doesn't stop the
    // applying.
    const replaced = day && choices.replaces.value ? await openSessionsOn(day).catch(() => null) : []
    const answer = await applying.write(planId(), choices.bodyOf(draft.value))
    if (!answer) return
    others.value = readSameDaySessions(answer.data?.sameDayOthers)
    // Without knowing what it replaced there is no way back.
    if (day && replaced) takingBack.remember(day, answer.data?.createdTrainSets, replaced)
    await tellOfApplied('训练计划已应用到课表')
  }

  /** For those whom its team's keeper has chosen */
  async function applyForTeam(participants: object) {
    // Sends the participants as the body instead of the choices above, asks no question here and
    // remembers no way back.
    if (await applying.write(planId(), participants)) await tellOfApplied('团队训练计划已应用到课表')
  }

  const source = () => (draft.value?.team ? 'team' : 'personal')
  // Shared by both ways of applying, and called only after a successful write.
  async function tellOfApplied(text: string) {
    toast.success(text)
    trackEvent('ai_plan_applied', { planId: String(planId()), source: source() })
    await trainingChanged()
  }

  async function reject() {
    const isAgreed = await confirm({
      title: '放弃这份草案？',
      description: '放弃后不写入课表，需重新生成。',
      confirmText: '放弃草案',
      variant: 'destructive',
    })
    if (!isAgreed || !(await rejecting.write(planId()))) return
    toast.success('已放弃计划草案')
    trackEvent('ai_plan_rejected', { planId: String(planId()), source: source() })
    // Rejecting leaves the calendar as it is, so the draft alone is read again.
    await refetch()
  }

  return {
    record: data,
    draft,
    error,
    refetch,
    others,
    choices,
    apply,
    applyForTeam,
    reject,
    takingBack,
    isBusy: computed(() => applying.isSending.value || rejecting.isSending.value),
    problem: computed(() => applying.problem.value || rejecting.problem.value),
  }
}
