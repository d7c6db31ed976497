import { Encoder, Profile } from '@garmin/fitsdk'
import { zipSync } from 'fflate'

/** The FIT file of a run at an even pace, once round a large circle */
export function fitFile({
  start,
  km = 5,
  pace = 330,
}: {
  start: Date
  km?: number
  pace?: number
}): Uint8Array<ArrayBuffer> {
  const encoder = new Encoder()
  const tell = (message: string, fields: object) => encoder.onMesg(Profile.MesgNum[message]!, fields)
  const at = (second: number) => new Date(start.getTime() + second * 1000)
  const semicircles = (degrees: number) => Math.round((degrees * 2 ** 31) / 180)
  const seconds = Math.round(km * pace)
  tell('FILE_ID', { type: 'activity', manufacturer: 'development', timeCreated: start })
  for (let second = 0; second <= seconds; second += 5) {
    const turn = (2 * Math.PI * second) / seconds
    tell('RECORD', {
      timestamp: at(second),
      distance: (1000 * second) / pace,
      heartRate: 142,
      cadence: 86,
      positionLat: semicircles(31.23 + 0.006 * Math.sin(turn)),
      positionLong: semicircles(121.47 + 0.007 * Math.cos(turn)),
    })
  }
  const totals = {
    timestamp: at(seconds),
    startTime: start,
    totalElapsedTime: seconds,
    totalTimerTime: seconds,
    totalDistance: km * 1000,
  }
  tell('LAP', totals)
  tell('SESSION', { ...totals, sport: 'running', subSport: 'generic' })
  return new Uint8Array(encoder.close())
}

export const zipFile = (files: Record<string, Uint8Array>): Buffer =>
  Buffer.from(zipSync(files, { level: 1 }))
