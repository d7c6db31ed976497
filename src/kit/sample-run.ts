/*
 * Supplies one finished run as a share snapshot and one team session as a sign-up card. They are
 * plain constants that don't depend on each other, but the numbers within each one belong
 * together.
 */
import type { ActivityShareSnapshot } from '@/lib/api/shares'
import type { SignupCard } from '@/sharing/signup/model'

/**
 * The pace follows from the other two figures: 3644 s / 12.61 km is about 289 s per km. Keep the
 * doubled backslashes in the polyline, as a single one before a t would turn into a tab.
 */
export const SAMPLE_RUN: ActivityShareSnapshot = {
  name: '6 × 1000 米',
  date: '2026-12-23T18:42:00',
  ownerName: '林越',
  caption: '六组越跑越快，风也没拦住。',
  distanceKm: 12.61,
  durationSeconds: 3644,
  paceSecondsPerKm: 289,
  avgBpm: 157,
  elevationGainMeters: 28,
  fields: ['distance', 'duration', 'pace', 'heartRate', 'elevation', 'route'],
  routePolyline:
    'm}m}DgvkdV^rB\\tB^tB\\tB\\tBZvB\\tBZvBZvBZxBZvBXxBZvB`@pBd@nBh@jBl@dBr@`Bv@~Az@xA~@tAbApAhAlAlAhAdAdAr@bA`@~@L|@Cz@Wv@i@t@{@p@oAn@aBl@sBh@gCf@mC^iCTeCJ_C?{BKwBUqB_@kBk@iBw@cBaA_BkAyAwAuA}AqAaBmAcBiAgBeAiBaAkB{@oBy@qBs@sBq@wBk@yBg@}Bg@}Bk@yBq@wBs@uBw@qB{@oBaAmBcAiBgAiBkAcBqAcBsA_BuAaBsAcBqAiBoAmBmAqBmAuBiAyBiA}BeAaCeAeCcAkCaAmCy@mCk@eC]_COyBCqBJkBXcBd@}At@wA`AoApAiA|AaAdBy@bBk@dB_@bBQbBEbBDbBPbB^bBj@`Bv@bBdA`BpA`BvA~AvA~AvA|AvA|AvAzAvAzAtAxAvAvAvAvAtAtAvAtAtApAvAnAxAfA|AdA|A`A`Bz@bBv@fBr@hBl@jBj@lBd@nB`@rB',
}

/**
 * The steps add up to the total, 2 + 8 + 2 = 12 公里, and the fast group's pace is that of the main
 * step. Sign-up closes 11 hours before the start.
 */
export const SAMPLE_SIGNUP: SignupCard = {
  title: '节奏跑 8 公里',
  startAt: '2026-12-26T07:00:00+08:00',
  deadline: '2026-12-25T20:00:00+08:00',
  place: '江湾体育场 3 号门',
  activity: '阈值',
  format: '配速分组',
  steps: [
    { label: '热身', text: '2 公里' },
    { label: '主课', text: "8 公里 4'08–4'14" },
    { label: '放松', text: '2 公里' },
  ],
  total: '12 公里',
  paceGroups: [
    { name: '快组', pace: "4'08–4'14" },
    { name: '中组', pace: "4'30–4'40" },
    { name: '慢组', pace: "5'00–5'10" },
  ],
  goingCount: 14,
}
