import { computed, ref, shallowRef, watch } from 'vue'
import { useToday } from '@/lib/account/clock'
import { SEGMENTS_KEY, trainingSegmentApi, type NewSegment } from '@/lib/api/segments'
import { useForm } from '@/lib/form'
import { useRead } from '@/lib/requests/read'
import { shiftDateKey } from '@/lib/time'
import { useTraining } from '@/training/reading'
import { loopLengthKm, sliceTrackByKm } from '../segment/geometry'
import { drawnTrackOf, interpolateTrack } from '../tracks'
import { findDuplicateSegment, type DuplicateSegment } from './duplicate'
import { findCreatedSegment } from './find-made'
import { MAKING_REFUSALS } from './refusals'
import { clampToRun, isLongEnough, lengthOf, segmentSourceRuns, type Stretch } from './stretch'

/** Older runs aren't offered. */
const LAST_DAYS = 84
const FAILED = '创建失败，请检查里程范围与 GPS 轨迹'

const inMetres = (km: number) => Math.round(km * 1000)

/** The form with which a segment is made out of a run */
export function useSegmentMaking(teamId: number | null) {
  const today = useToday()
  const { training, error, refetch } = useTraining(() => ({
    dateFrom: shiftDateKey(today.value, -LAST_DAYS),
    dateTo: today.value,
  }))
  /** Undefined until loaded */
  const runs = computed(() => training.value && segmentSourceRuns(training.value.trainResults))

  const form = useForm(
    'segment:new',
    {
      name: '',
      runId: null as number | null,
      stretch: { start: 0, end: 1 } as Stretch,
      teamId: null as number | null,
    },
    // Often several segments are made from one run, so the run and the stretch stay chosen.
    { keepsDraft: true, given: { teamId }, keptAfterSave: ['runId', 'stretch'] },
  )
  const { values } = form
  const run = computed(() => runs.value?.find(({ trainResult }) => trainResult.id === values.runId))
  const total = computed(() => run.value?.summary?.distance ?? 0)
  const way = computed(() => {
    const { points, onMap } = drawnTrackOf(run.value?.summary?.routePolyline)
    return { points: interpolateTrack(points), onMap }
  })
  // A newly chosen run may end before the chosen stretch does.
  watch(total, (km) => {
    if (km && values.stretch.end > km) values.stretch = clampToRun(values.stretch, km, 'start')
  })

  const duplicate = shallowRef<DuplicateSegment | null>(null)
  const isSearching = ref(false)
  /** The runner wants a new segment for this stretch, although there is a similar one. */
  let isWantedAnyway = false
  watch([() => values.runId, () => values.stretch], () => {
    duplicate.value = null
    isWantedAnyway = false
  })

  const { data: segments } = useRead([SEGMENTS_KEY, null], () => trainingSegmentApi.list())
  const { write, isSending, problem } = form.useWrite(
    (segment: NewSegment) => trainingSegmentApi.create(segment),
    {
      failed: FAILED,
      texts: { ...MAKING_REFUSALS, 'segment-private-source-not-allowed': '这次记录仅自己可见，不可公开' },
      quiet: true,
      needsRecord: true,
      touches: () => [[SEGMENTS_KEY]],
      known: () => segments.value,
      findSent: ([sent], isNew) => findCreatedSegment(sent, isNew),
    },
  )

  const isBusy = computed(() => isSearching.value || isSending.value)
  const canMake = computed(() => Boolean(values.name.trim() && run.value && isLongEnough(values.stretch)))

  /** The new segment, or null. `duplicate` or `problem` may tell why. */
  async function make() {
    if (!canMake.value || isBusy.value) return null
    problem.value = ''
    const { stretch } = values
    if (!isWantedAnyway) {
      isSearching.value = true
      duplicate.value = await findDuplicateSegment(
        sliceTrackByKm(way.value.points, total.value, stretch.start, stretch.end),
        inMetres(lengthOf(stretch)),
      )
      isSearching.value = false
      if (duplicate.value) return null
    }
    const answer = await write({
      name: values.name.trim(),
      sourceTrainResultId: values.runId!,
      startDistanceMeters: inMetres(stretch.start),
      endDistanceMeters: inMetres(stretch.end),
      representedTeamId: values.teamId,
    })
    return answer?.data ?? null
  }

  return {
    runs,
    error,
    refetch: () => void refetch(),
    values,
    run,
    total,
    way,
    /** The length of the first lap; null if the run doesn't lead back to its start */
    lapKm: computed(() => loopLengthKm(way.value.points, total.value)),
    duplicate,
    canMake,
    isBusy,
    problem,
    make,
    makeAnyway() {
      isWantedAnyway = true
      duplicate.value = null
      return make()
    },
  }
}
