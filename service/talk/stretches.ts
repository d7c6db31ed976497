import type { SharedStretch } from '../../src/lib/api/talk.ts'
import { finiteNumberOrNull, trimmedText } from '../../src/lib/checks.ts'
import { sampleRowsOf, summarizeTrackStretch } from '../../src/talk/track-stretch.ts'
import { readTrack } from '../../src/training/track.ts'
import type { Activity } from '../runs/activity.ts'
import { detailOf } from '../training/diary.ts'
import type { World } from '../world.ts'
import { activityCard } from './cards.ts'

/**
 * The stretch as its run is now. Of a run that was cut since, only the rest is shown; if its beginning is gone, nothing,
 * because its kilometres are others now.
 */
export function stretchNow(world: World, sent: SharedStretch, run: Activity): SharedStretch | null {
  const activity = activityCard(world, run, sent.activity?.teamId)
  if (activity.distanceKm === sent.activity?.distanceKm) return { ...sent, activity }
  return run.corrections?.trim?.keepFromSeconds
    ? null
    : stretchOf(world, run, { ...sent, body: sent.comment })
}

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
