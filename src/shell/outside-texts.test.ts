/*
 * Runs each reader over long, repetitive strings and fails if one needs a second or more of CPU
 * time. The results are thrown away, so only the speed counts, though a reader that throws fails
 * its case too.
 */
import { expect, test } from 'vitest'
import { extractFollowUpQuestions, streamedBody } from '@/lib/coach/next-questions'
import { textToCopy } from '@/coach/messages/actions/copied-text'
import { citationLabel } from '@/coach/reply/citations/citation'
import { coachMarkdownRules } from '@/coach/reply/coach-marks'
import { parseLedgerSummary } from '@/home/form/status-texts'
import { formatIsoDurationClock } from '@/lib/durations'
import { decodePolyline } from '@/maps/polyline'
import { matchCoachMove } from '@/training/strength/match-move'
import { strengthRowsFromDescription } from '@/training/strength/rows'
import { emptyRaceGoal, raceCategoryOf, raceGoalDistanceKm } from '@/training/races/race-goals'
import {
  formatPaceText,
  localizeUnits,
  paceFromText,
  trailingRepeatCount,
} from '@/training/workout/coach-words'
import { parsePaceRange } from '@/training/zones/intensity-distribution'
import { extractShareLink } from './share-links'

/** Functions that read texts from coaches, devices, other runners or the clipboard. No text may block the page. */
const readers: Record<string, (text: string) => unknown> = {
  // ISO 8601 durations start with `P`; with it in front, the repeated part is what the reader has
  // to work through.
  formatIsoDurationClock: (text) => formatIsoDurationClock(`P${text}`),
  localizeUnits,
  formatPaceText,
  paceFromText,
  trailingRepeatCount,
  parsePaceRange,
  raceGoalDistanceKm: (raceType) => raceGoalDistanceKm({ ...emptyRaceGoal(), raceType }),
  raceCategoryOf: (raceType) => raceCategoryOf({ ...emptyRaceGoal(), raceType }),
  parseLedgerSummary,
  strengthRowsFromDescription,
  matchCoachMove,
  decodePolyline,
  extractShareLink,
  extractFollowUpQuestions,
  growingBody: streamedBody,
  textToCopy,
  citationLabel,
  cleanCoachText: coachMarkdownRules.clean!,
}
const LENGTH = 60_000
/**
 * Each part is repeated to 60,000 characters, `1:23 ` for example 12,000 times. Each run is used
 * bare and between other text, where the final `!` defeats patterns that expect the run to reach
 * the end: 13 parts give 26 texts.
 */
const texts = [' ', '\n', '0', '(', '[', '《', '[](', '<a', 'x1', '1:23 ', '3×', '/', '。']
  .map((part) => part.repeat(LENGTH / part.length))
  .flatMap((run) => [run, `深蹲 x1 ${run}!`])

test.each(Object.entries(readers))(
  '%s handles texts of 60,000 characters without blocking the page',
  (_, read) => {
    // CPU time, because the machine may be busy
    const started = process.cpuUsage()
    // All 26 texts share one limit. `cpuUsage` counts microseconds, hence the division by 1000
    // below.
    for (const text of texts) read(text)
    // A single regular expression that starts over at every character takes longer than this.
    expect(process.cpuUsage(started).user / 1000).toBeLessThan(1000)
  },
)
