import type { Component } from 'vue'
import { lazyDrawing } from './frame/lazy-drawing'

/**
 * The coach's pictures of training, by `kind`. Their components are loaded on first use and get a `SignatureVisual` as
 * `visual`. The local service makes the data in `service/visuals/kinds`.
 */
export const SIGNATURE_VISUALS: Readonly<Record<string, Component>> = {
  load_safety: lazyDrawing(() => import('./load-safety/LoadSafetyVisual.vue')),
  training_portrait: lazyDrawing(() => import('./training-portrait/TrainingPortraitVisual.vue')),
  readiness: lazyDrawing(() => import('./readiness/ReadinessVisual.vue')),
  form_forecast: lazyDrawing(() => import('./form-forecast/FormForecastVisual.vue')),
  capability_curve: lazyDrawing(() => import('./capability-curve/CapabilityCurveVisual.vue')),
  race_debrief: lazyDrawing(() => import('./race-debrief/RaceDebriefVisual.vue')),
  session_anatomy: lazyDrawing(() => import('./session-anatomy/SessionAnatomyVisual.vue')),
  ghost_race: lazyDrawing(() => import('./ghost-race/GhostRaceVisual.vue')),
  climbing: lazyDrawing(() => import('./climbing/ClimbingVisual.vue')),
  aerobic_decoupling: lazyDrawing(() => import('./decoupling/DecouplingVisual.vue')),
  team_session: lazyDrawing(() => import('./team-session/TeamSessionVisual.vue')),
  year_review: lazyDrawing(() => import('./year-review/YearReviewVisual.vue')),
}

/**
 * Drawings with which the coach explains a concept, by its `id`. They get the `Concept` as `concept`; only
 * `lactate_curve` gets its `markers` instead.
 */
export const CONCEPT_VISUALS: Readonly<Record<string, Component>> = {
  race_equivalents: lazyDrawing(() => import('./race-equivalents/RaceEquivalentsConcept.vue')),
  supercompensation: lazyDrawing(() => import('./supercompensation/SupercompensationConcept.vue')),
  energy_systems: lazyDrawing(() => import('./energy-systems/EnergySystemsConcept.vue')),
  lactate_curve: lazyDrawing(() => import('./lactate-curve/LactateCurveConcept.vue')),
  intensity_zones: lazyDrawing(() => import('./intensity-zones/IntensityZonesConcept.vue')),
}

export interface SignatureVisual {
  kind: string
  /** Unchecked: each picture parses its own fields. */
  data: Readonly<Record<string, unknown>>
}

export interface Concept {
  id: string
  data?: Readonly<Record<string, unknown>>
  markers?: readonly unknown[]
}
