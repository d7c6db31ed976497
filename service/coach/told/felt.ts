/*
 * Answers from what the runner filled in after his runs, and compares easy runs after short and
 * long nights. The questions on effort, ease, pain and stopping early share one builder, tellsOf,
 * which gets a test and the word for it; runsThat finds the runs that pass. Notes and the
 * comparison with sleep have tellers of their own. The lists count on runsOfDays giving the oldest
 * run first.
 */
import { shiftDateKey, type DateKey } from '../../../src/lib/time.ts'
import { runsOfDays, type Glance, type Run } from '../../figures/glance.ts'
import { easyFlatRuns } from '../../figures/weeks.ts'
import { periodsIn } from '../../figures/periods.ts'
import { dayText } from '../../figures/words.ts'
import { meanOf, medianOf } from '../../../src/lib/checks.ts'
import { METRICS, metricOf } from '../../body/recovery.ts'
import { feedbackOf } from '../../training/feedback.ts'
import { notesOn } from '../../training/notes.ts'
import { kmText, runInWords } from './amounts.ts'
import { runMeant } from './one-run.ts'
import { within } from './runs.ts'
import type { Tellers } from './tellers.ts'

/** What the runner said of his runs, and whether a short night shows in them */

const LOOKED_THROUGH_DAYS = 365
const MOST_LISTED = 5
const HARD_EFFORT = 7
const TO_FILL_IN = '[做：跑完打开那次跑步，填一下感受]，以后我就翻得到。'

type Said = NonNullable<ReturnType<ReturnType<typeof feedbackOf>['get']>>

/** Of the time that the question names, the newest first */
function runsThat(glance: Glance, isMeant: (said: Said, run: Run) => boolean): Run[] {
  // A named period narrows the year that is looked through and can't reach behind it. Periods that
  // begin after today are passed over, and a run without feedback is left out before the test sees
  // it.
  const { question, today, world } = glance
  const [period] = periodsIn(question, today).filter(({ from }) => from <= today)
  return runsOfDays(glance, LOOKED_THROUGH_DAYS)
    .filter((run) => {
      const said = feedbackOf(world).get(run.entry.id)
      return (!period || within(period)(run)) && said !== undefined && isMeant(said, run)
    })
    .reverse()
}

const listOf = (runs: readonly Run[], today: DateKey) =>
  runs
    .slice(0, MOST_LISTED)
    .map((run) => `${dayText(run.day, today)}${run.entry.name}，${kmText(run.entry.distanceKm ?? 0)}`)
    .join('；')

/**
 * Builds a teller from a test and the word that the answer uses for it. 几次 or 哪些 gets the count
 * and at most five runs, other questions just the newest one.
 */
const tellsOf =
  (isMeant: (said: Said, run: Run) => boolean, what: string) =>
  (glance: Glance): string[] => {
    const { question, today } = glance
    const [last, ...others] = runsThat(glance, isMeant)
    if (!last) return [`没有，跑完的感受里没填过${what}。`, TO_FILL_IN]
    if (/几次|哪些|哪几/.test(question))
      return [
        `${others.length + 1}次，最近的是${dayText(last.day, today)}的${last.entry.name}。`,
        `${listOf([last, ...others], today)}。`,
      ]
    return [
      `是${dayText(last.day, today)}的${last.entry.name}，那次你填的是${what}。`,
      `${runInWords(last)}。`,
    ]
  }

const FEELINGS: Partial<Record<Said['completionFeeling'] & string, string>> = {
  HARD: '吃力',
  OK: '还行',
  EASY: '轻松',
  FAILED: '没跑完',
}

/** 上次跑完体感多少分 */
function feelingTold(glance: Glance): string[] | null {
  // Null sends notesTold on to the written notes. That happens when the question isn't about
  // feeling, no run is meant, or the feeling has no word in FEELINGS.
  const run = /体感|感[受觉]|用力|几分|多累|累不累/.test(glance.question) ? runMeant(glance) : undefined
  const said = run && feedbackOf(glance.world).get(run.entry.id)
  const feeling = said?.completionFeeling && FEELINGS[said.completionFeeling]
  if (!run || !feeling) return null
  return [
    `你填的是${feeling}${said.perceivedEffort ? `，用力${said.perceivedEffort}分` : ''}。`,
    `说的是${dayText(run.day, glance.today)}的${run.entry.name}。${said.note ? `你还写了：${said.note}。` : ''}`,
  ]
}

function notesTold(glance: Glance): string[] {
  const feeling = feelingTold(glance)
  if (feeling) return feeling
  const { world, today } = glance
  // Joins the note of the feedback with the notes kept apart from it; empty ones are dropped, and
  // so is a run with no text left.
  const written = runsOfDays(glance, LOOKED_THROUGH_DAYS).flatMap((run) => {
    const texts = [
      feedbackOf(world).get(run.entry.id)?.note,
      ...notesOn(world, run.entry.id).map(({ note }) => note),
    ].filter(Boolean)
    return texts.length ? `${dayText(run.day, today)}：${texts.join('；')}` : []
  })
  // The latest note stands in the first line, so the slice stops before it. Of seven runs with
  // notes, the seventh leads and the third to sixth follow.
  return written.length
    ? [`写过，最近一次是${written.at(-1)}。`, ...written.slice(-MOST_LISTED, -1)]
    : ['没有，跑步记录里你一个字都没写过。', TO_FILL_IN]
}

// ---- Nights and runs ----

const FEWEST = 2
/** In per cent, of what a kilometre costs in heartbeats */
const FELT = 2

/** 睡得少的日子跑得是不是就慢 */
function shortNightsTold(glance: Glance): string[] | null {
  const { world, userId, today } = glance
  const { nights = [] } = metricOf(
    world,
    userId,
    METRICS.find(({ key }) => key === 'sleep')!,
  )
  // The runner's own median over the nights at hand divides short from long; without one there is
  // nothing to compare.
  const usual = medianOf(nights.map(({ value }) => value))
  if (!usual) return null
  const hours = new Map(nights.map(({ date, value }) => [date, value]))
  // Pairs a run with the night filed under the same date, over 28 days that include today. Days
  // without a night drop out.
  const runs = easyFlatRuns(glance).filter(({ day }) => day > shiftDateKey(today, -28) && hours.has(day))
  // A night of exactly the median counts as long, so no run falls into both groups or neither.
  const [short, long] = [
    runs.filter(({ day }) => hours.get(day)! < usual),
    runs.filter(({ day }) => hours.get(day)! >= usual),
  ]
  // Also keeps the means below from being taken over nothing.
  if (short.length < FEWEST || long.length < FEWEST) return null
  const costOf = (some: readonly Run[]) =>
    meanOf(some.map(({ entry }) => entry.heartRate! * entry.paceSecondsPerKm!))!
  // Heart rate times pace is sixty times the beats for a kilometre, and the sixty cancels in the
  // ratio. At 360 seconds, 140 beats against 136 cost 3% more, which is enough to be told.
  const more = Math.round(100 * (costOf(short) / costOf(long) - 1))
  return [
    more >= FELT
      ? `有一点，睡得少的那几天，同样的慢跑费劲${more}%。`
      : '看不出影响，睡得少的那几天，慢跑的配速和心率跟平时一样。',
    `看的是最近四周：睡得少的${short.length}次，睡够的${long.length}次，只能粗看。`,
  ]
}

/**
 * An effort of 7 or more counts as hard whatever feeling was chosen. Pain has to be marked true;
 * an unanswered question is no pain.
 */
export const feltTellers: Tellers = {
  'felt-hard': tellsOf(
    ({ perceivedEffort, completionFeeling }) =>
      completionFeeling === 'HARD' || (perceivedEffort ?? 0) >= HARD_EFFORT,
    '吃力',
  ),
  'felt-easy': tellsOf(({ completionFeeling }) => completionFeeling === 'EASY', '轻松'),
  'felt-pain': tellsOf(({ painPresent }) => painPresent === true, '疼'),
  'cut-short': tellsOf(({ completionFeeling }) => completionFeeling === 'FAILED', '没跑完'),
  'run-notes': notesTold,
  'short-nights': shortNightsTold,
}
