import type { SharedStretch } from '../../src/lib/api/talk.ts'
import { finiteNumberOrNull, trimmedText } from '../../src/lib/checks.ts'
import { sampleRowsOf, summarizeTrackStretch } from '../../src/talk/track-stretch.ts'
import { readTrack } from '../../src/training/track.ts'
import type { Activity } from '../runs/activity.ts'
import { detailOf } from '../training/diary.ts'
import type { World } from '../world.ts'
import { activityCard } from './cards.ts'

const LONGEST_COMMENT = 500

/** A part of a run, with an optional comment */
export function stretchOf(
  world: World,
  activity: Activity,
  { fromKm, toKm, body }: Record<string, unknown>,
): SharedStretch | null {
  const [from, to] = [finiteNumberOrNull(fromKm), finiteNumberOrNull(toKm)]
  if (from === null || to === null) return null
  const record = detailOf(activity).trainResult
  const track = readTrack(record)
  const stretch = track && summarizeTrackStretch(sampleRowsOf(track), from, to)
  const comment = trimmedText(body).slice(0, LONGEST_COMMENT) || null
  return stretch && { ...stretch, activity: activityCard(world, activity), comment }
}
