/*
 * Reads a FIT file into a RecordedRun with times in whole seconds from the start. The file is
 * checked before it is decoded, then the session message gives the sport and totals, the record
 * messages the samples and the lap messages the lap ends. Null means unreadable, and a code means
 * that the file holds no activity.
 */
import { Decoder, Stream } from '@garmin/fitsdk'
import type { SportType } from '../../src/training/workout/sport.ts'
import type { RecordedRun, RecordedSample } from './recorded-run.ts'

const SPORTS: Record<string, SportType> = {
  running: 'RUN',
  cycling: 'RIDE',
  swimming: 'SWIM',
  training: 'STRENGTH',
}
const SUB_SPORTS: Record<string, string> = {
  treadmill: 'treadmill_running',
  trail: 'trail_running',
  track: 'track_running',
  street: 'street_running',
}

/** FIT files give positions in semicircles: 2 ** 31 of them are 180°. */
const degrees = (semicircles: number | undefined) =>
  semicircles === undefined ? undefined : Number(((semicircles * 180) / 2 ** 31).toFixed(6))

export function readFit(bytes: Uint8Array): RecordedRun | 'not-activity-file' | null {
  const decoder = new Decoder(Stream.fromByteArray(bytes))
  if (!decoder.isFIT() || !decoder.checkIntegrity()) return null
  const { messages } = decoder.read()
  if (messages.fileIdMesgs?.[0]?.type !== 'activity') return 'not-activity-file'
  const [session] = messages.sessionMesgs ?? []
  // Without a session the first record gives the start. If both are missing, this is NaN and the
  // file counts as unreadable.
  const start = Number(session?.startTime ?? messages.recordMesgs?.[0]?.timestamp)
  if (!start) return null

  const secondsUntil = (moment: unknown) => Math.round((Number(moment) - start) / 1000)
  // Carries the greatest distance so far, so that distances never fall: 100, none, 98 and 105
  // become 100, 100, 100 and 105. The total below falls back on its final value, so the samples
  // have to be built first.
  let distance = 0
  const samples = (messages.recordMesgs ?? []).map((record): RecordedSample => {
    distance = Math.max(distance, record.distance ?? 0)
    return {
      second: secondsUntil(record.timestamp),
      distance,
      heartRate: record.heartRate,
      cadence: record.cadence,
      enhancedSpeed: record.enhancedSpeed ?? record.speed,
      elevationMeters: record.enhancedAltitude ?? record.altitude,
      positionLatitude: degrees(record.positionLat),
      positionLongitude: degrees(record.positionLong),
      power: record.power,
    }
  })
  return {
    startedAt: start,
    sport: SPORTS[String(session?.sport)] ?? 'OTHER',
    subSport: SUB_SPORTS[String(session?.subSport)],
    kilocalories: session?.totalCalories,
    samples,
    lapEnds: (messages.lapMesgs ?? []).map(({ timestamp }) => secondsUntil(timestamp)),
    totals: session && {
      metres: session.totalDistance ?? distance,
      seconds: Math.round(session.totalTimerTime ?? 0),
      heartRate: session.avgHeartRate,
    },
  }
}
