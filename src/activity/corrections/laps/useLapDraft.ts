import { computed, nextTick, ref, shallowRef, watch } from 'vue'
import type {
  LapCorrectionMode,
  LapCorrectionSpec,
  LapCorrectionState,
  LapRepGroup,
  MeasuredLap,
} from '@/lib/api/corrections'
import { scheduleApi, trainingKeys } from '@/lib/api/schedule'
import { useUnsavedWork } from '@/lib/form'
import { useDraftAnswer } from '../useDraftAnswer'
import { lapEffectTexts } from './lap-effect-texts'
import { isValidLapGroupDraft, totalDistanceDeltaText } from './lap-correction'
import {
  appliedLapGroups,
  draftFromLapGroups,
  lapEditsToGroups,
  NO_LAP_EDITS,
  validateLapGroups,
  type LapEdits,
} from './lap-edits'
import { LAP_ERROR_TEXTS } from './lap-errors'

/** Why the editor was opened: to accept a suggestion, to change the correction in force, or to make a new one */
export type LapDraftStart = 'suggested' | 'applied' | 'empty'

interface Sources {
  activityId: number
  laps: readonly MeasuredLap[]
  state: LapCorrectionState | null | undefined
}

const isTotalDistance = (metres: unknown): metres is number =>
  typeof metres === 'number' && metres >= 100 && metres <= 1_000_000

/** A drafted correction of the total distance, the reps or single laps, and what it would change */
export function useLapDraft(sources: () => Sources, start: LapDraftStart) {
  const { state } = sources()
  const applied = start === 'applied' ? state?.applied : null
  const mode = ref<LapCorrectionMode>(
    state?.activeMode ?? (start === 'suggested' || state?.suggestedReps?.length ? 'SEGMENTS' : 'TOTAL'),
  )

  // ---- The whole run ----

  const total = ref<number | ''>(
    state?.applied?.spec?.totalDistanceMeters ?? state?.totalDistanceMeters ?? '',
  )
  const isAcknowledged = ref(false)

  // ---- Reps, and the laps that were run as such ----

  const laps = computed(() => sources().state?.originalLaps ?? sources().laps)
  const method = ref<'plan' | 'manual'>(applied ? 'manual' : 'plan')
  const reps = shallowRef<readonly LapRepGroup[]>(state?.suggestedReps ?? [])
  const key = (part: string) => () => trainingKeys.activity(sources().activityId, 'lap-correction', part)
  const matching = useDraftAnswer(
    key('reps'),
    () => (mode.value === 'SEGMENTS' && isValidLapGroupDraft(reps.value) ? reps.value : null),
    (wanted) => scheduleApi.matchLapReps(sources().activityId, wanted),
  )
  const excluded = shallowRef<ReadonlySet<number>>(new Set())
  watch(reps, () => {
    excluded.value = new Set()
  })
  const matched = computed(() =>
    (matching.answer.value?.matches ?? [])
      .filter(({ lapNumber }) => !excluded.value.has(lapNumber))
      .map(({ lapNumber, nominalMeters }) => ({ lapNumbers: [lapNumber], distanceMeters: nominalMeters })),
  )

  // ---- Single laps ----

  const edits = shallowRef<LapEdits>(
    applied ? draftFromLapGroups(appliedLapGroups(applied, laps.value)) : NO_LAP_EDITS,
  )
  /** If the number of laps changes, for instance by a trim, a lap's number may stand for another lap. */
  watch(
    () => laps.value.length,
    () => {
      edits.value = NO_LAP_EDITS
    },
  )
  function chooseLaps() {
    if (matched.value.length) edits.value = draftFromLapGroups(matched.value)
    method.value = 'manual'
  }

  // ---- What it would change ----

  const groups = computed(() => (method.value === 'plan' ? matched.value : lapEditsToGroups(edits.value)))
  const request = computed((): LapCorrectionSpec | null => {
    if (mode.value === 'TOTAL') {
      const isNew = total.value !== sources().state?.totalDistanceMeters
      return isNew && isTotalDistance(total.value) ? { totalDistanceMeters: total.value } : null
    }
    if (!validateLapGroups(groups.value, laps.value.length)) return null
    return { groups: groups.value, sourceFingerprint: sources().state?.sourceFingerprint }
  })
  const preview = useDraftAnswer(
    key('preview'),
    () => request.value,
    (wanted) => scheduleApi.previewLapCorrection(sources().activityId, wanted),
  )
  const changedCount = computed(() => preview.answer.value?.groups?.filter(({ noop }) => !noop).length ?? 0)
  const requestText = computed(() => JSON.stringify(request.value))
  // The runner has only confirmed the previous distance.
  watch(requestText, () => {
    isAcknowledged.value = false
  })

  const audit = computed((): (string | undefined)[] => {
    const { answer, isAsking } = preview
    if (mode.value === 'TOTAL') {
      if (!isTotalDistance(total.value)) return ['总距离须为 100–1000000 m']
      if (!request.value) return [LAP_ERROR_TEXTS.TOTAL['lap-correction-nothing-to-correct']]
      return answer.value ? [totalDistanceDeltaText(answer.value.deltaMeters)] : []
    }
    const isByPlan = method.value === 'plan'
    // It isn't known which laps were these reps.
    if (isByPlan && reps.value.length && !matching.answer.value) return []
    if (!groups.value.length) return [isByPlan ? '请选择距离与组数' : '请先勾选分段再选距离']
    if (isAsking.value) return ['正在核算…']
    const onlyDistance = isByPlan && reps.value.length === 1 ? reps.value[0]!.distanceMeters : undefined
    return answer.value ? lapEffectTexts(answer.value, changedCount.value, onlyDistance) : []
  })

  const unsaved = useUnsavedWork({
    name: `laps:${sources().activityId}`,
    read: () => ({
      mode: mode.value,
      total: total.value,
      way: method.value,
      reps: reps.value,
      excluded: [...excluded.value],
      edits: edits.value,
    }),
    async restore(typed) {
      Object.assign(mode, { value: typed.mode })
      total.value = typed.total
      method.value = typed.way
      reps.value = typed.reps
      edits.value = typed.edits
      // The watcher of `reps` empties `excluded` first.
      await nextTick()
      excluded.value = new Set(typed.excluded)
    },
  })

  return {
    unsaved,
    mode,
    total,
    isAcknowledged,
    laps,
    method,
    reps,
    matching,
    excluded,
    edits,
    chooseLaps,
    request,
    requestText,
    preview,
    changedCount,
    /** What the draft would change, sentence by sentence, or why that isn't known yet */
    audit,
  }
}

export type LapDraft = ReturnType<typeof useLapDraft>
