/*
 * Projects fitness and fatigue forward from the recorded daily loads and recommends how to ease
 * off, towards a near race or simply over the next weeks. The records are folded into a load state
 * day by day, and the last four weeks give a usual load for each weekday. Both go into one data
 * object, which the taper plan reads and the picture receives, so headline and drawing rest on the
 * same input.
 */
import { sumOf } from '../../../src/lib/checks.ts'
import { weekdayIndex, WEEK_LENGTH } from '../../../src/lib/time.ts'
import { readFormForecast } from '../../../src/visuals/form-forecast/form-forecast.ts'
import {
  LOAD_TIME_CONSTANTS,
  nextLoadState,
  type LoadState,
} from '../../../src/visuals/form-forecast/load-projection.ts'
import { planTaper, type TaperOption } from '../../../src/visuals/form-forecast/taper.ts'
import { mayRun } from '../../figures/limits.ts'
import { nextRace } from '../../figures/races.ts'
import { activitiesOf } from '../../figures/glance.ts'
import { round } from '../../numbers.ts'
import { dailyLoadsUntil } from '../../training/loads.ts'
import { injuryContext } from '../injury.ts'
import type { SignaturePicture } from '../index.ts'

/** The long average needs this many days of records. */
const MIN_DAYS = LOAD_TIME_CONSTANTS.ctlDays
const SHOWN_DAYS = 56
const USUAL_DAYS = 28
/** In days; nobody tapers yet for a race that is further away. */
const RACE_WITHIN = 42
const AHEAD = 21

/**
 * `endTsb` is the balance at the end of the plan. Exactly zero still counts as fresh, because only
 * negative values get the tired wording.
 */
function messageOf({ key, startDays, endTsb }: TaperOption, hasRace: boolean): string {
  if (hasRace) return `减 ${startDays} 天，起跑时${endTsb < 0 ? '还没缓过来' : '正新鲜'}`
  if (key !== 'maintain') return '先轻松一周，再加量'
  return endTsb < 0 ? '照这个节奏练，会一直带点疲劳' : '照这个节奏练下去正好'
}

export default {
  kind: 'form_forecast',
  draw(glance) {
    const days = dailyLoadsUntil(activitiesOf(glance), glance.today)
    // Its plans all contain runs.
    if (days.length < MIN_DAYS || !mayRun(glance)) return null
    // Both averages start at zero and each day builds on the one before, so the days must come
    // oldest first. The whole record is folded before it is cut to the days shown; starting at the
    // cut would make the curves climb from zero.
    let state: LoadState = { ctl: 0, atl: 0 }
    const history = days.map(({ date, load }) => {
      state = nextLoadState(state, load, LOAD_TIME_CONSTANTS)
      return { date, ctl: round(state.ctl, 1), atl: round(state.atl, 1) }
    })
    const usual = days.slice(-USUAL_DAYS)
    // Indexed by weekdayIndex. With one entry per calendar day, 28 days hold each weekday four
    // times, so rest days pull the average down: 60, 0, 60 and 0 give 30.
    const weekly = Array.from({ length: WEEK_LENGTH }, (_, weekday) => {
      const loads = usual.filter(({ date }) => weekdayIndex(date) === weekday).map(({ load }) => load)
      return round(sumOf(loads) / loads.length, 1)
    })
    // Without training in the last weeks there is no usual week to project.
    if (!sumOf(weekly)) return null
    const next = nextRace(glance)
    // A race today or in the past is left out. One 42 days away sets the horizon, while one 43
    // days away leaves the usual 21 days.
    const race = next && next.days > 0 && next.days <= RACE_WITHIN ? next : null
    const data = {
      history: history.slice(-SHOWN_DAYS),
      weekly,
      today: glance.today,
      horizonDays: race?.days ?? AHEAD,
      ...LOAD_TIME_CONSTANTS,
      ...(race && { raceDate: race.date }),
      profileContext: { injury: injuryContext(glance) },
    }
    const { options, recommendedKey } = planTaper(readFormForecast(data))
    const option = options.find(({ key }) => key === recommendedKey)!
    return {
      headline: messageOf(option, race !== null),
      context: `状态预测 · ${race ? `${race.name}还有 ${race.days} 天` : `往后 ${AHEAD} 天`}`,
      badge: option.name,
      method:
        '体能是近 6 周的训练负荷，疲劳是近 7 天的，状态 = 体能 − 疲劳。往后的每一天，按近 4 周同一个星期几的平均负荷推算。',
      ...data,
    }
  },
} satisfies SignaturePicture
