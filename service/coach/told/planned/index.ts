/*
 * Maps each name of a question about the plan to the function that answers it, and exports the map
 * as planTellers. A teller takes the glance and returns lines, or null where it has no answer.
 * Some are wrapped in orWithoutPlan, which turns a null into general advice when there is no plan
 * and no kind was named. All of them are wrapped once more at the end, so that questions about a
 * past race get null before any teller runs.
 */
import type { Glance } from '../../../figures/glance.ts'
import type { Tellers } from '../tellers.ts'
import {
  countTold,
  endTold,
  fastestTold,
  hardestTold,
  leftTold,
  longestTold,
  missingTold,
  nextTold,
  weeksTold,
} from './amounts.ts'
import { missedTold, onPlanTold, restTold, wasPlannedTold } from './behind.ts'
import { daysMeantTold } from './days.ts'
import { withoutPlan } from './in-words.ts'
import { duesMeant, hasPlan, isOfPastRace } from './meant.ts'
import { asksWhichDay, read } from './times.ts'
import {
  heartTold,
  hourTold,
  howTold,
  comparedTold,
  mayLeaveTold,
  paceTold,
  raceBreakfastTold,
  startTold,
  timeTold,
  mayRunTold,
  whetherTold,
  whyTold,
} from './session.ts'

/** 下周哪天跑间歇 asks for no day off, and 下一个休息日 for no session. */
const nextOrFree = (glance: Glance) =>
  /歇多[久长]/.test(glance.question)
    ? howTold(glance)
    : /没.{0,2}(课|训练|安排)|没排|空|(?<!间)歇|休|闲|不用|不跑/.test(glance.question)
      ? restTold(glance)
      : nextTold(glance)

/** 下周五能不能歇, where something stands there */
const mayRest = (glance: Glance) =>
  /(能|可以).{0,4}歇/.test(glance.question) &&
  read(glance).periods.some(({ of }) => of === 'day') &&
  duesMeant(glance).length > 0

type Teller = Tellers[string]

/** Whoever has no plan hears what holds then; 下次团课 and what was run are others' matters. */
const orWithoutPlan =
  (teller: Teller): Teller =>
  (glance) =>
    teller(glance) ?? (hasPlan(glance) || read(glance).kind ? null : withoutPlan(glance))

/** What is planned, the team's sessions among it */

const tellers: Tellers = {
  // The past goes first, and daysMeantTold is asked only if that gives null. It needs no
  // orWithoutPlan, because it calls withoutPlan itself at the point where that fits among its
  // checks.
  planned: (glance) => wasPlannedTold(glance) ?? daysMeantTold(glance),
  'planned-next': orWithoutPlan(nextOrFree),
  'planned-left': orWithoutPlan(leftTold),
  'planned-count': countTold,
  'planned-missing': missingTold,
  'planned-end': endTold,
  'planned-hardest': orWithoutPlan((glance) =>
    asksWhichDay(glance)
      ? nextTold(glance)
      : /最[空闲]/.test(glance.question)
        ? restTold(glance)
        : hardestTold(glance),
  ),
  'planned-longest': orWithoutPlan(longestTold),
  'planned-fastest': fastestTold,
  'planned-weeks': orWithoutPlan(weeksTold),
  'planned-pace': paceTold,
  'planned-heart': heartTold,
  'planned-time': timeTold,
  'planned-hour': orWithoutPlan(hourTold),
  'planned-start': startTold,
  'race-breakfast': raceBreakfastTold,
  'planned-next-week': comparedTold,
  'planned-how': howTold,
  'planned-why': whyTold,
  'planned-whether': whetherTold,
  'planned-may': mayRunTold,
  'planned-rest': orWithoutPlan((glance) =>
    mayRest(glance) ? mayLeaveTold(glance) : read(glance).kind ? nextOrFree(glance) : restTold(glance),
  ),
  'what-missed': missedTold,
  'on-plan': onPlanTold,
}

/**
 * Export this map and not the bare tellers: the check for a past race exists only here, and an
 * entry added above gets it without further work.
 */
export const planTellers: Tellers = Object.fromEntries(
  Object.entries(tellers).map(([name, teller]) => [
    name,
    (glance) => (isOfPastRace(glance) ? null : teller(glance)),
  ]),
)
