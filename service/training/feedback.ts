import type { ActivityFeedback } from '../../src/lib/api/activity-feedback.ts'
import { worldPart } from '../world.ts'

/** How runs felt, by the activity's id. What is told of a painful run is read by injuries and the body's status too. */
export const feedbackOf = worldPart('activity-feedback', () => new Map<number, ActivityFeedback>())
