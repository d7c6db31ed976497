import { defineAsyncComponent, type Component } from 'vue'

/**
 * Everything that the coach can draw of the runner's own training, a line each. Its component comes on first use and
 * takes the record as `visual`; the local service's side stands in service/visuals/kinds.
 */
export const SIGNATURE_VISUALS: Readonly<Record<string, Component>> = {
  load_safety: defineAsyncComponent(() => import('./load-safety/LoadSafetyVisual.vue')),
  training_portrait: defineAsyncComponent(() => import('./training-portrait/TrainingPortraitVisual.vue')),
  readiness: defineAsyncComponent(() => import('./readiness/ReadinessVisual.vue')),
  form_forecast: defineAsyncComponent(() => import('./form-forecast/FormForecastVisual.vue')),
  capability_curve: defineAsyncComponent(() => import('./capability-curve/CapabilityCurveVisual.vue')),
  race_debrief: defineAsyncComponent(() => import('./race-debrief/RaceDebriefVisual.vue')),
  session_anatomy: defineAsyncComponent(() => import('./session-anatomy/SessionAnatomyVisual.vue')),
  ghost_race: defineAsyncComponent(() => import('./ghost-race/GhostRaceVisual.vue')),
  climbing: defineAsyncComponent(() => import('./climbing/ClimbingVisual.vue')),
  aerobic_decoupling: defineAsyncComponent(() => import('./decoupling/DecouplingVisual.vue')),
  team_session: defineAsyncComponent(() => import('./team-session/TeamSessionVisual.vue')),
  year_review: defineAsyncComponent(() => import('./year-review/YearReviewVisual.vue')),
}

/** What he explains with a drawing: `concept` is its record. */
export const CONCEPT_VISUALS: Readonly<Record<string, Component>> = {
  race_equivalents: defineAsyncComponent(() => import('./race-equivalents/RaceEquivalentsConcept.vue')),
  supercompensation: defineAsyncComponent(() => import('./supercompensation/SupercompensationConcept.vue')),
  energy_systems: defineAsyncComponent(() => import('./energy-systems/EnergySystemsConcept.vue')),
  lactate_curve: defineAsyncComponent(() => import('./lactate-curve/LactateCurveConcept.vue')),
  intensity_zones: defineAsyncComponent(() => import('./intensity-zones/IntensityZonesConcept.vue')),
}

export interface SignatureVisual {
  kind: string
  /** Written by the coach's tools: each picture reads its own fields with care. */
  data: Readonly<Record<string, unknown>>
}

export interface Concept {
  id: string
  data?: Readonly<Record<string, unknown>>
  markers?: readonly unknown[]
}
