import type { Tellers } from '../tellers.ts'
import { countTold, endTold, hardestTold, leftTold, longestTold, missingTold, nextTold } from './amounts.ts'
import { missedTold, onPlanTold, restTold } from './behind.ts'
import { daysMeantTold } from './days.ts'
import {
  heartTold,
  hourTold,
  howTold,
  nextWeekTold,
  paceTold,
  startTold,
  timeTold,
  whetherTold,
  whyTold,
} from './session.ts'

/** What is planned, the team's sessions among it */

export const planTellers: Tellers = {
  planned: daysMeantTold,
  'planned-next': nextTold,
  'planned-left': leftTold,
  'planned-count': countTold,
  'planned-missing': missingTold,
  'planned-end': endTold,
  'planned-hardest': hardestTold,
  'planned-longest': longestTold,
  'planned-pace': paceTold,
  'planned-heart': heartTold,
  'planned-time': timeTold,
  'planned-hour': hourTold,
  'planned-start': startTold,
  'planned-next-week': nextWeekTold,
  'planned-how': howTold,
  'planned-why': whyTold,
  'planned-whether': whetherTold,
  'planned-rest': restTold,
  'what-missed': missedTold,
  'on-plan': onPlanTold,
}
