/*
 * Turns a name such as 'week.leftKm' into text that an answer can quote, and holds the yes-or-no
 * conditions an answer may hang on. Both work from one glance. A figure goes from its group's
 * function, wrapped once and kept in a map, to the lookup that picks a single field and gives its
 * text or null. The conditions are predicates under a key, gathered from several modules by
 * spreading, so a key that occurs twice takes its later definition. Several of those written out
 * here go by the wording of the question alone.
 */
import { factTold, nickTold } from '../figures/question.ts'
import { once, type Glance } from '../figures/glance.ts'
import { wantsWeek } from './reading/week-wish.ts'
import { pictureFor } from './drawing.ts'
import { namesStretch } from './correction-cards.ts'
import {
  backFigures,
  changedFigures,
  dropsRace,
  enteredFigures,
  entersOther,
  hopesElsewhere,
  hopesForLater,
  racesInstead,
} from './goal-cards.ts'
import { courseSituations, hurtsElsewhere, isOver } from './injury-cards.ts'
import { placeOf } from './passages.ts'
import { childFigures, everydaySituations, farEnough, wayFigures } from './reading/everyday.ts'
import { tellingSituations } from './reading/telling.ts'
import { tomorrowFigures } from './own-day.ts'
import { forTeamFigures } from './team-cards.ts'
import { looksAfter, teamsOf } from '../teams/teams.ts'
import { changeFigures, planChangeSituations } from './plan-changes-told.ts'
import { otherSport } from './wanted-session.ts'
import { amountsTold, noteTold } from './record-cards.ts'
import {
  ableFigures,
  abilitySituations,
  laneFigures,
  meFigures,
  pacesFigures,
  toldFigures,
} from '../figures/ability.ts'
import {
  bodySituations,
  buildFigures,
  checkinFigures,
  injuryFigures,
  shoeFigures,
  sleepFigures,
} from '../figures/body.ts'
import { beatsFigures } from '../figures/easy-heart.ts'
import { gainedFigures } from '../figures/gains.ts'
import { hoursFigures } from '../figures/hours.ts'
import {
  aheadFigures,
  leftKm,
  nextFigures,
  nextHardFigures,
  nextWeekFigures,
  plannedForLastRun,
  planSituations,
  todayFigures,
} from '../figures/plan.ts'
import { asksGap, doneFigures, hopesDone } from '../figures/done-already.ts'
import { gapFigures, hopedFigures, raceFigures, raceSituations } from '../figures/races.ts'
import {
  freshFigures,
  lastRaceFigures,
  lastRunFigures,
  repsFigures,
  runSituations,
  sameFigures,
} from '../figures/runs.ts'
import { dayWithoutRun } from '../figures/which-run.ts'
import { askedSession } from './which-session.ts'
import { dayFigures, kindFigures, moveFigures, swapFigures, whichSessionSituations } from './other-day.ts'
import {
  awayFigures,
  beforeFigures,
  closestFigures,
  lastWeekFigures,
  loadFigures,
  monthFigures,
  trendFigures,
  usualFigures,
  weekFigures,
  weekSituations,
  yearFigures,
} from '../figures/weeks.ts'
import { stridesFigures } from '../figures/strides.ts'
import { shortNumber } from '../figures/words.ts'
import { sumFigures } from './sums.ts'
import { sessionFigures } from './told/planned/asked-next.ts'
import { replyFigures } from './told/prospects.ts'

/** Null and the like for what can't be reckoned */
type Group = (glance: Glance) => Record<string, string | number | null | undefined>

/**
 * The key is the part before the dot in a figure's name, so after renaming one, names that still
 * use the old key give null and no error. Entries that name an imported function read it while
 * this module loads; the arrows read theirs only when called, which matters if an import becomes
 * circular.
 */
const groups: Record<string, Group> = {
  me: meFigures,
  able: ableFigures,
  paces: pacesFigures,
  told: toldFigures,
  lane: laneFigures,
  // What was planned comes from the plan's module and is set after the spread, so it wins over a
  // field of the same name.
  lastRun: (glance) => ({ ...lastRunFigures(glance), planned: plannedForLastRun(glance) }),
  fresh: freshFigures,
  same: sameFigures,
  reps: repsFigures,
  lastRace: lastRaceFigures,
  // Kilometres left are reckoned with the plan, not with the week's own figures, and are joined
  // here so that both answer to 'week'.
  week: (glance) => ({ ...weekFigures(glance), leftKm: shortNumber(leftKm(glance)) }),
  usual: usualFigures,
  load: loadFigures,
  trend: trendFigures,
  beats: beatsFigures,
  hours: hoursFigures,
  before: beforeFigures,
  away: awayFigures,
  lastWeek: lastWeekFigures,
  month: monthFigures,
  year: yearFigures,
  closest: closestFigures,
  today: todayFigures,
  ahead: aheadFigures,
  next: nextFigures,
  nextHard: nextHardFigures,
  nextWeek: nextWeekFigures,
  session: sessionFigures,
  day: dayFigures,
  move: moveFigures,
  tomorrow: tomorrowFigures,
  swap: swapFigures,
  change: changeFigures,
  kind: kindFigures,
  strides: stridesFigures,
  sleep: sleepFigures,
  checkin: checkinFigures,
  injury: injuryFigures,
  build: buildFigures,
  entered: enteredFigures,
  changed: changedFigures,
  back: backFigures,
  race: raceFigures,
  hoped: hopedFigures,
  done: doneFigures,
  reply: replyFigures,
  gap: gapFigures,
  gained: gainedFigures,
  sum: sumFigures,
  way: wayFigures,
  child: childFigures,
  shoe: shoeFigures,
  forTeam: forTeamFigures,
  // Without a cited passage the record is empty, so 'cited.text' becomes null. With one, the book
  // marker follows the text directly, with no space between.
  cited: ({ cited }) => (cited ? { text: `${cited.text}{book:${placeOf(cited)}}` } : {}),
  // The first two need only the words of the question; the others get the whole glance.
  asked: (glance) => ({
    fact: factTold(glance.question),
    nick: nickTold(glance.question),
    amount: amountsTold(glance),
    note: noteTold(glance),
    session: askedSession(glance),
    day: dayWithoutRun(glance),
  }),
}

/**
 * Wrapped once at loading, so all lookups share the same wrapped functions; wrapping inside the
 * lookup would make a new one for every figure asked for.
 */
const reckoned = new Map(Object.entries(groups).map(([name, group]) => [name, once(group)]))

/** Null for what has no value; nobody is told of a zero. */
export function figure(glance: Glance, name: string): string | null {
  // 'week.leftKm' gives 'week' and 'leftKm'. Parts after a second dot are dropped, and a name
  // without a dot leaves the field empty.
  const [group = '', field = ''] = name.split('.')
  // For an unknown group the optional call skips the field access too, so a misspelt name ends as
  // null instead of throwing.
  const value = reckoned.get(group)?.(glance)[field]
  // Only null and undefined become empty here; a 0 stays and is sorted out below.
  const text = String(value ?? '')
  // Compares the whole text: 0 and '0' give null, but '0.5' or a zero with a unit behind it
  // passes.
  return text && text !== '0' && text !== 'NaN' ? text : null
}

/** What an answer may hang on */
export const situations: Record<string, (glance: Glance) => boolean> = {
  ...runSituations,
  ...weekSituations,
  ...abilitySituations,
  ...raceSituations,
  hopesDone,
  asksGap,
  ...planSituations,
  ...whichSessionSituations,
  ...planChangeSituations,
  ...bodySituations,
  hurtsElsewhere,
  injuryOver: isOver,
  ...courseSituations,
  ...everydaySituations,
  ...tellingSituations,
  farEnough,
  namesStretch,
  hopesElsewhere,
  dropsRace,
  racesInstead,
  entersOther,
  hopesForLater,
  /** Looks after a team: nobody has to be asked before. */
  leadsTeam: ({ world, userId }) => teamsOf(world, userId).some((team) => looksAfter(team, userId)),
  /** 每周加到 100 公里 is no length of a session. */
  asksWeekly: ({ question }) => /每个?周|一周|周跑量|月跑量/.test(question),
  /** 晚饭不吃行吗 */
  eatsLess: ({ question }) => /少吃|不吃|饿|断碳|戒|只吃|少.{0,2}(顿|碗|饭)|省一?顿|跳过/.test(question),
  /** 长距离还要不要跑满, not 长距离跑多慢 */
  asksWhether: ({ question }) =>
    /还?(能|要|可以|敢|想|该)(不能|不要)?.{0,4}(跑|练|去|上|参加)|跑不跑|怎么办|取消|会不会太|跑满|行吗|撑/.test(
      question,
    ) && !/多慢|多快|配速|心率|几[个次组]|拆|分成/.test(question),
  /** 中午吃了碗面 is nothing that a plan goes by. */
  isOffRecord: ({ question }) => /(吃|喝)了/.test(question) && !/过敏|药|不能/.test(question),
  // Compared with null, so that an empty but found value would still count.
  asksOther: (glance) => otherSport(glance) !== null,
  /** Outside the warm months only where the question speaks of heat */
  isHot: ({ question, today }) =>
    /热(?!身)|暑|晒|太阳|出汗|体温|烫|(?<!零下)(3[2-9]|4\d)度/.test(question) || /-0[5-9]-/.test(today),
  /** 帮我排一周 asks for no plan of many. */
  wantsWeek,
  /** What the question asks for can be drawn. */
  chart: (glance) => pictureFor(glance) !== null,
}
