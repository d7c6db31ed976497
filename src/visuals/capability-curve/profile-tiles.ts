/*
 * Condenses the runner's profile into short labelled facts for display beside the goals. Each
 * candidate becomes a tile or null, the nulls are dropped, and the first four that remain are
 * shown. Without a profile there are no tiles, not even the one for the critical pace.
 */
import { PACE_UNIT_SHORT, paceText } from '@/training/quantities'
import { formatRaceGap } from '../frame/format'
import type { Capability } from './capability'
import { criticalPace } from './pace-model'
import type { CapabilityProfileContext } from './profile-context'

/** Up to four facts that matter for the goals */

interface Tile {
  label: string
  value: string
  note?: string
  isBad?: boolean
}

/**
 * There are five candidates, so the last one is cut if all of them have data.
 */
const MAX = 4

/**
 * Shows one result, by the order of the tests: 400 m, then 200, 800 and 1500 m. The label is the
 * last resort, and the caller makes sure that it isn't empty.
 */
function sprintText({ pb200Sec, pb400Sec, pb800Sec, pb1500Sec, label }: SpeedReserve): string {
  if (pb400Sec) return `400m ${pb400Sec}s`
  if (pb200Sec) return `200m ${pb200Sec}s`
  if (pb800Sec) return `800m ${formatRaceGap(pb800Sec)}`
  return pb1500Sec ? `1500m ${formatRaceGap(pb1500Sec)}` : label!
}
type SpeedReserve = NonNullable<CapabilityProfileContext['speedReserve']>

function raceTile({
  daysToRace = 0,
  name,
  type,
}: NonNullable<CapabilityProfileContext['goalRace']>): Tile | null {
  // From 14 days on, the countdown is in weeks: 17 days are shown as 2 weeks, but 13 days as 13
  // days. The remark about narrowed goals appears from 28 days down.
  const days = Math.round(daysToRace)
  if (daysToRace <= 0) return null
  return {
    label: '赛前倒计时',
    value: days >= 14 ? `剩 ${Math.round(days / 7)} 周` : `剩 ${days} 天`,
    note: `${name ?? type ?? '目标比赛'}${days <= 28 ? ' · 临赛收窄' : ''}`,
  }
}

function bodyTile({ injury, enduranceBase }: CapabilityProfileContext): Tile | null {
  // An active injury takes the place of the training volume, so the two never appear together.
  if (injury?.active) {
    const ceiling = injury.recoveryPaceCeilingSec
    return {
      label: '伤病与配速上限',
      value: `${injury.site ?? '恢复中'}（${injury.statusLabel ?? '减量'}）`,
      note: ceiling ? `恢复上限 ${paceText(ceiling, { unit: PACE_UNIT_SHORT })}` : '暂缓冲刺目标',
      isBad: true,
    }
  }
  const { weeklyAvgKm, longestKm } = enduranceBase ?? {}
  if (!weeklyAvgKm && !longestKm) return null
  // The longest run is preferred as the value; the weekly average moves to the note if both are
  // known.
  return {
    label: '跑量与底座',
    value: longestKm ? `最长 ${longestKm} km` : `周均 ${weeklyAvgKm} km`,
    note: weeklyAvgKm && longestKm ? `周均 ${weeklyAvgKm} km · 近 8 周` : '近 8 周实测',
  }
}

export function profileTiles({ cs, context }: Capability): Tile[] {
  if (!context) return []
  const { vdot = 0, vdotSource, speedReserve, goalRace } = context
  // The order is the priority, because the list is cut from its end.
  const tiles: (Tile | null)[] = [
    vdot > 0 ? { label: '丹尼尔斯跑力', value: `VDOT ${vdot}`, note: vdotSource ?? '近期最佳折算' } : null,
    speedReserve?.label
      ? { label: '速度储备', value: sprintText(speedReserve), note: speedReserve.label }
      : null,
    {
      label: '实时临界配速',
      value: paceText(criticalPace(cs), { unit: PACE_UNIT_SHORT }),
      note: '近 8 周曲线拟合',
    },
    raceTile(goalRace ?? {}),
    bodyTile(context),
  ]
  // The nulls have to go before the cut, or they would use up places.
  return tiles.filter((tile) => tile !== null).slice(0, MAX)
}
