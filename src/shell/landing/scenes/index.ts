/*
 * Ties the icon name of a landing feature to its scene component; because the record must cover
 * the whole union, an icon added without a scene fails type checking.
 */
import type { Component } from 'vue'
import type { LandingFeature } from '../texts'
import CoachScene from './CoachScene.vue'
import DistanceScene from './DistanceScene.vue'
import PlanScene from './PlanScene.vue'
import RouteScene from './RouteScene.vue'
import SegmentsScene from './SegmentsScene.vue'
import SyncScene from './SyncScene.vue'
import TeamScene from './TeamScene.vue'

export const scenes: Record<LandingFeature['icon'], Component> = {
  sync: SyncScene,
  segments: SegmentsScene,
  distance: DistanceScene,
  plan: PlanScene,
  route: RouteScene,
  ai: CoachScene,
  team: TeamScene,
}
