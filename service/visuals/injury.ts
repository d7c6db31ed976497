/*
 * Condenses the open injuries into the few fields a picture needs, with a recovery pace worked out
 * from today's threshold rather than from the injury itself.
 */
import { injuryStatusLabel, worstInjury } from '../../src/training/body/injury.ts'
import { zone2PaceLimit } from '../../src/training/zones/anchors.ts'
import { thresholdToday } from '../figures/ability.ts'
import { openInjuries } from '../figures/body.ts'
import type { Glance } from '../figures/glance.ts'

/** The runner's worst injury; null while they train as usual */
export function injuryContext(glance: Glance) {
  const worst = worstInjury(openInjuries(glance).filter(({ status }) => status !== 'NORMAL'))
  if (!worst) return null
  // Without such a limit, the key for the pace is left out altogether.
  const slowest = zone2PaceLimit(thresholdToday(glance))
  return {
    active: true,
    site: worst.bodySite.split(' · ')[0],
    statusLabel: injuryStatusLabel(worst.status),
    ...(slowest && { recoveryPaceCeilingSec: Math.round(slowest) }),
  }
}
