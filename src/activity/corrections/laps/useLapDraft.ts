import { computed, ref, shallowRef, watch } from 'vue'
import type {
  LapCorrectionMode,
  LapCorrectionSpec,
  LapCorrectionState,
  LapRepGroup,
  MeasuredLap,
} from '@/lib/api/corrections'
import { scheduleApi, trainingKeys } from '@/lib/api/schedule'
import { useDraftAnswer } from '../useDraftAnswer'
import { isValidLapGroupDraft } from './lap-correction'
import {
  appliedLapGroups,
  draftFromLapGroups,
  lapEditsToGroups,
  NO_EDITS,
  validateLapGroups,
  type LapEdits,
} from './lap-edits'

/** From the reps that the service suggests, from the correction in force, or from nothing */
export type LapDraftStart = 'suggested' | 'applied' | 'empty'

interface Sources {
  activityId: number
  laps: readonly MeasuredLap[]
  state: LapCorrectionState | null | undefined
}

export const isTotalDistance = (metres: unknown): metres is number =>
  typeof metres === 'number' && metres >= 100 && metres <= 1_000_000

/** What the runner says was really run, in one of three ways, and what that would change. */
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
  const way = ref<'plan' | 'manual'>(applied ? 'manual' : 'plan')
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
    applied ? draftFromLapGroups(appliedLapGroups(applied, laps.value)) : NO_EDITS,
  )
  function chooseLaps() {
    if (matched.value.length) edits.value = draftFromLapGroups(matched.value)
    way.value = 'manual'
  }

  // ---- What it comes to ----

  const groups = computed(() => (way.value === 'plan' ? matched.value : lapEditsToGroups(edits.value)))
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
  // Whoever vouched for one distance did not vouch for the next.
  watch(requestText, () => {
    isAcknowledged.value = false
  })

  return {
    mode,
    total,
    isAcknowledged,
    laps,
    way,
    reps,
    matching,
    excluded,
    edits,
    chooseLaps,
    groups,
    request,
    requestText,
    preview,
    changedCount,
  }
}

export type LapDraft = ReturnType<typeof useLapDraft>
