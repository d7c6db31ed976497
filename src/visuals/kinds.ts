import type { Component } from 'vue'
import { drawingToCome } from './frame/to-come'

/**
 * All pictures that the coach can draw of the runner's own training, one line each. Their components are loaded on
 * first use and get the record as `visual`. The local service makes the records in `service/visuals/kinds`.
 */
export const SIGNATURE_VISUALS: Readonly<Record<string, Component>> = {
  load_safety: drawingToCome(() => import('./load-safety/LoadSafetyVisual.vue')),
  training_portrait: drawingToCome(() => import('./training-portrait/TrainingPortraitVisual.vue')),
  readiness: drawingToCome(() => import('./readiness/ReadinessVisual.vue')),
  form_forecast: drawingToCome(() => import('./form-forecast/FormForecastVisual.vue')),
  capability_curve: drawingToCome(() => import('./capability-curve/CapabilityCurveVisual.vue')),
  race_debrief: drawingToCome(() => import('./race-debrief/RaceDebriefVisual.vue')),
  session_anatomy: drawingToCome(() => import('./session-anatomy/SessionAnatomyVisual.vue')),
  ghost_race: drawingToCome(() => import('./ghost-race/GhostRaceVisual.vue')),
  climbing: drawingToCome(() => import('./climbing/ClimbingVisual.vue')),
  aerobic_decoupling: drawingToCome(() => import('./decoupling/DecouplingVisual.vue')),
  team_session: drawingToCome(() => import('./team-session/TeamSessionVisual.vue')),
  year_review: drawingToCome(() => import('./year-review/YearReviewVisual.vue')),
}

/**
 * Drawings with which the coach explains a concept. They get the record as `concept`, `lactate_curve` only its
 * `markers`.
 */
export const CONCEPT_VISUALS: Readonly<Record<string, Component>> = {
  race_equivalents: drawingToCome(() => import('./race-equivalents/RaceEquivalentsConcept.vue')),
  supercompensation: drawingToCome(() => import('./supercompensation/SupercompensationConcept.vue')),
  energy_systems: drawingToCome(() => import('./energy-systems/EnergySystemsConcept.vue')),
  lactate_curve: drawingToCome(() => import('./lactate-curve/LactateCurveConcept.vue')),
  intensity_zones: drawingToCome(() => import('./intensity-zones/IntensityZonesConcept.vue')),
}

export interface SignatureVisual {
  kind: string
  /** Unchecked, from the coach's tools: each picture parses its own fields. */
  data: Readonly<Record<string, unknown>>
}

export interface Concept {
  id: string
  data?: Readonly<Record<string, unknown>>
  markers?: readonly unknown[]
}
