/*
 * Derives the shared figures of an activity as a graph of Vue computed values. The record, profile
 * and track come from the activity; the segmentation leads to laps, segments and reps, and these
 * to zones, bars and the threshold position. The functions that do the calculations are imported,
 * so this code mainly decides what feeds what and what applies to which sport.
 */
import { computed, toValue, type MaybeRefOrGetter } from 'vue'
import type { ActivityPlanMatch } from '@/lib/api/plan-match'
import { measureCompute } from '@/lib/telemetry'
import { cadenceUnitOf } from '@/training/activity/cadence'
import type { Activity } from '@/training/reading'
import { buildRepStructure } from '@/training/zones/reps'
import { lapIntensities, matchSegmentationRevision } from '@/training/zones/lap-zones'
import { segmentationLaps, segmentationOf } from '@/training/zones/segmentation'
import { normalizeSportType } from '@/training/workout/sport'
import { canTrim, NO_CUTS, proposedCuts, trimTrackSamples } from '../corrections/trim/trim'
import { elevationProfileBins } from './elevation-profile'
import { averageGradeAdjusted, gradeAdjustedSummary } from './grade-adjusted-pace'
import { activityHighlightMetric } from './highlight-metric'
import { repIntensitySlices } from './intensity-slices'
import { kmSplitsFromSamples } from './km-splits'
import { repPaceBars } from './rep-bars'
import { routeKmMarkers } from './route-markers'
import { boutZones, segmentationWithRoles, zonesBySegmentId } from './segment-zones'
import { thresholdPacePosition } from './threshold-position'
import { buildActivityViewModel, isStrengthConditioning } from './view-model'

/**
 * The figures that the tabs of an activity's page share. Each is computed when it is first read, and again only if the
 * activity or its plan changes: call this once per page and pass the figures down.
 */
export function useActivityModel(
  activity: MaybeRefOrGetter<Activity>,
  planMatch?: MaybeRefOrGetter<ActivityPlanMatch | null | undefined>,
) {
  // `toValue` is called inside the computed so that a ref or getter is tracked; unwrapped outside,
  // the figures would stay with the first activity.
  const item = computed(() => toValue(activity))
  const record = computed(() => item.value.trainResult)
  const profile = computed(() => item.value.loadProfile)
  const isRun = computed(() => normalizeSportType(record.value.activityType) === 'RUN')
  const cadence = computed(() => cadenceUnitOf(record.value))

  const track = computed(() => item.value.track ?? null)
  // The plan match is read in here too, so one that arrives later updates the figures. The number
  // of samples goes along with the measurement.
  const activityData = computed(() =>
    measureCompute('activity_detail_conversion', track.value?.count, () =>
      buildActivityViewModel(item.value, toValue(planMatch)),
    ),
  )

  // ---- Laps, segments and reps ----

  const segmentation = computed(() => segmentationOf(record.value))
  // Load segments are matched against the current segmentation, and those without a zone are
  // dropped. The zones of laps and segments and the grade-adjusted pace build on this list, so
  // they agree on what counts.
  const trainingLoadSegments = computed(() =>
    matchSegmentationRevision(segmentation.value, item.value.trainingLoadSegments).filter(({ zone }) => zone),
  )
  const laps = computed(() => segmentationLaps(segmentation.value))
  // Takes the sport from `activityData`, so a new plan match rebuilds the structure as well, along
  // with the reps and zones that depend on it.
  const sessionStructure = computed(() =>
    buildRepStructure(segmentation.value, !activityData.value.isCycling),
  )
  const reps = computed(() => sessionStructure.value.reps)
  const segmentZones = computed(() =>
    boutZones(sessionStructure.value.segments, segmentation.value, trainingLoadSegments.value),
  )
  // Null for anything but a run; `roleSegmentZones` then gets null in place of a segmentation.
  const roleSnapshot = computed(() => (isRun.value ? segmentationWithRoles(segmentation.value) : null))
  // May be null, in which case `thresholdPosition` is null as well.
  const repBars = computed(() => repPaceBars(reps.value, profile.value))

  // The object itself isn't reactive but its members are refs, so callers can destructure it and
  // still see updates.
  return {
    activityData,
    track,
    isRun,
    strengthConditioning: computed(() => isStrengthConditioning(record.value)),
    cadence,

    segmentation,
    trainingLoadSegments,
    laps,
    lapZones: computed(() => lapIntensities(laps.value, trainingLoadSegments.value, segmentation.value)),
    sessionStructure,
    segmentZones,
    roleSnapshot,
    roleSegmentZones: computed(() => zonesBySegmentId(roleSnapshot.value, trainingLoadSegments.value)),

    /** How many seconds at the start and end look like a drive */
    drives: computed(() => {
      // Samples are prepared only for an activity that can be trimmed. Otherwise, or if this
      // yields no timeline, the result is `NO_CUTS` rather than null, so readers needn't handle a
      // missing value.
      const timeline = canTrim(item.value) ? trimTrackSamples(item.value) : null
      return timeline ? proposedCuts(timeline, record.value) : NO_CUTS
    }),
    highlight: computed(() => activityHighlightMetric(activityData.value, reps.value)),
    kmSplits: computed(() =>
      isRun.value && track.value
        ? kmSplitsFromSamples(track.value, record.value.nativeMetricsJson?.pauseIntervals)
        : [],
    ),
    routeMarkers: computed(() => (track.value ? routeKmMarkers(track.value) : [])),
    elevationProfile: computed(() => (track.value ? elevationProfileBins(track.value) : [])),
    /** The average of the reps if there are several, else of the whole run */
    gradeAdjustedPace: computed(() => {
      if (!isRun.value) return null
      // A single rep isn't averaged: from two reps on their average counts, below that the summary
      // of the load segments.
      return reps.value.length > 1
        ? averageGradeAdjusted(reps.value, trainingLoadSegments.value)
        : gradeAdjustedSummary(trainingLoadSegments.value)
    }),
    repBars,
    repIntensities: computed(() => repIntensitySlices(reps.value, segmentZones.value)),
    thresholdPosition: computed(
      () => repBars.value && thresholdPacePosition(repBars.value.average, profile.value),
    ),
  }
}

/**
 * Taken from the return value, so a figure added above becomes part of the type by itself.
 */
export type ActivityModel = ReturnType<typeof useActivityModel>
