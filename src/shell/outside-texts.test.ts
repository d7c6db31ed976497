import { expect, test } from 'vitest'
import { extractFollowUpQuestions, streamedBody } from '@/lib/coach/next-questions'
import { textToCopy } from '@/coach/messages/actions/copied-text'
import { citationLabel } from '@/coach/reply/citations/citation'
import { coachReading } from '@/coach/reply/coach-marks'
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

/** Coaches, devices, other runners and the clipboard write them: whoever reads them must not take the page's time. */
const readers: Record<string, (text: string) => unknown> = {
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
  cleanCoachText: coachReading.clean!,
}
const LENGTH = 60_000
const texts = [' ', '\n', '0', '(', '[', '《', '[](', '<a', 'x1', '1:23 ', '3×', '/', '。']
  .map((part) => part.repeat(LENGTH / part.length))
  .flatMap((run) => [run, `深蹲 x1 ${run}!`])

test.each(Object.entries(readers))('%s reads sixty thousand signs at once', (_, read) => {
  // Time of the processor, whatever else it is doing
  const started = process.cpuUsage()
  for (const text of texts) read(text)
  // One pattern that begins anew at every sign takes longer than this by itself.
  expect(process.cpuUsage(started).user / 1000).toBeLessThan(1000)
})
