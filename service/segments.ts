import type { TrainingSegment } from '../src/lib/api/segments.ts'

/** Name, sport, metres, how many ran it, and whether the caller's team found it */
const segments: [string, string, number, number, boolean?][] = [
  ['滨江绿道·东段', 'RUN', 3200, 412],
  ['环湖一圈', 'RUN', 5120, 386],
  ['北山爬坡', 'RUN', 1250, 97],
  ['两桥往返', 'RUN', 4800, 154, true],
  ['江北公园直道', 'RUN', 850.4, 61, true],
  ['四桥骑行环线', 'RIDE', 18_600, 48],
  ['田径场冲刺', 'RUN', 100, 23],
]

export const segmentsFor = (teamId: number | null): TrainingSegment[] =>
  segments.map(([name, activityType, distanceMeters, participantCount, isTeams], place) => ({
    id: place + 1,
    name,
    activityType,
    distanceMeters,
    participantCount,
    sourceTeamId: isTeams ? teamId : null,
  }))
