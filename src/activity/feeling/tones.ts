/*
 * Adds to each feeling and effort choice the name of the CSS variable that colours it.
 */
import { COMPLETION_FEELINGS, PERCEIVED_EFFORT_SCALE } from '@/training/body/feedback'

/** The colours of the answers about an activity */

const FEELING_ZONES: Record<string, string> = {
  EASY: '--intensity-aerobic',
  OK: '--intensity-recovery',
  HARD: '--intensity-threshold',
  FAILED: '--plan-bar-race',
}
/**
 * Matched to the effort scale by position, so the order and length of both lists must agree.
 */
const EFFORT_ZONES = [
  'recovery',
  'recovery',
  'aerobic',
  'aerobic',
  'threshold',
  'threshold',
  'critical',
  'interval',
  'speed',
  'sprint',
]

/**
 * A feeling without an entry above gets an undefined zone.
 */
export const FEELING_CHOICES = COMPLETION_FEELINGS.map((option) => ({
  ...option,
  zone: FEELING_ZONES[option.value],
}))
export const EFFORT_CHOICES = PERCEIVED_EFFORT_SCALE.map((option, index) => ({
  ...option,
  zone: `--intensity-${EFFORT_ZONES[index]}`,
}))
