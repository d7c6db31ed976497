/*
 * Spreads the week's remaining kilometres over its easy and recovery days, with a second run where
 * the day allows it and the week is big enough. Slots are changed in place: roles may turn to
 * free, and runs are appended to sessions. The hard sessions must already be in the slots, because
 * both the kilometres left and the room for a second run depend on them.
 */
import { sumOf } from '../../src/lib/checks.ts'
import type { Role, Slot } from './days.ts'
import type { Frame, Week } from './frame.ts'
import { easyStretch, JOG_SHARE, PACES, rangeOf, runOf, stretch, withStrides } from './runs.ts'

/** The easy kilometres around the hard days */

const LEAST_RUN_KM = 3
const MOST_EASY_KM = 18
const SHARE_OF_LONG = 0.75
const SECOND_RUN_FROM_KM = 60
const STRIDES_FROM_KM = { week: 20, run: 5 }

/** What is left of the week's kilometres, on fewer days rather than in runs that aren't worth the shoes */
export function fillWithEasy(slots: Slot[], leftKm: number, longKm: number, week: Week, frame: Frame) {
  const weights: Partial<Record<Role, number>> = { easy: 1, recovery: 0.75 }
  const isDouble = ({ role, profile, sessions }: Slot) =>
    profile?.maxSessions === 2 &&
    sessions.length < 2 &&
    week.km >= SECOND_RUN_FROM_KM &&
    ['easy', 'quality'].includes(role)
  const weightOf = (slot: Slot) => (weights[slot.role] ?? 0) + (isDouble(slot) ? 0.5 : 0)
  const easyDays = () => slots.filter(({ role }) => weights[role])
  // Frees the earliest easy or recovery day until the average reaches 3 km: 10 km on four days is
  // 2.5 each, on three days 3.3, so one day goes. If nothing is left, all of them go.
  while (easyDays().length && leftKm / easyDays().length < LEAST_RUN_KM) easyDays()[0]!.role = 'free'
  const share = leftKm / sumOf(slots.map(weightOf))
  const lastEasy = slots.filter(({ role }) => role === 'easy').at(-1)
  for (const slot of slots.filter(weightOf)) {
    const minutes = slot.profile?.maxDurationMin ?? Infinity
    // With a long run of 16 km the cap is 12 km. The day's time limit is turned into kilometres at
    // jogging pace and can push the cap below 3 km.
    const most = Math.min(
      MOST_EASY_KM,
      Math.max(LEAST_RUN_KM, longKm * SHARE_OF_LONG),
      (minutes * 60) / (frame.threshold * JOG_SHARE),
    )
    // Rounds to half kilometres: a share of 7.3 at weight 0.75 is 5.475 and becomes 5.5. The floor
    // of 2 km wins even over the cap.
    const kmOf = (weight: number) => Math.max(2, Math.floor(Math.min(share * weight, most) * 2 + 0.5) / 2)
    const slowRun = (km: number, purpose: string, coachIntent: string) => {
      const segments = [stretch(km, rangeOf(frame.threshold, PACES.recovery), frame)]
      return runOf(segments, frame, { sessionRole: 'RECOVERY', purpose, coachIntent })
    }
    if (slot.role === 'easy') {
      const km = kmOf(1)
      const hasStrides =
        slot === lastEasy &&
        week.km >= STRIDES_FROM_KM.week &&
        km >= STRIDES_FROM_KM.run &&
        !frame.runner.injury &&
        week.phase !== '比赛'
      const segments = hasStrides ? withStrides(km, 6, frame) : [easyStretch(km, frame)]
      const coachIntent = hasStrides ? '轻松跑完，放开步子快跑 6 组 100 米，快而不拼' : '全程能聊天，宁慢勿快'
      slot.sessions.push(runOf(segments, frame, { sessionRole: 'SUPPORT', coachIntent }))
    }
    if (slot.role === 'recovery')
      slot.sessions.push(slowRun(kmOf(0.75), '恢复跑', '昨天练得重，今天只让腿活动开'))
    if (isDouble(slot)) {
      const gap = slot.profile?.interSessionGapHours ?? 7
      slot.sessions.push(slowRun(kmOf(0.5), '第二练', `和第一练隔 ${gap} 小时，跑得比早上更慢`))
    }
  }
}
