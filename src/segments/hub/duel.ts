import type { SegmentNotice } from '@/lib/api/segments'
import { formatMarginMillis } from '../segment/texts'

/** Both runners' times and the difference; null if a time is missing, or if the notice doesn't compare runners */
export function duelOf({ kind, otherElapsedMillis: theirs, myElapsedMillis: mine }: SegmentNotice) {
  if (theirs == null || mine == null) return null
  if (kind === 'OVERTAKEN')
    return { theirs, mine, margin: `快 ${formatMarginMillis(Math.max(0, mine - theirs))}` }
  if (kind === 'CLOSE')
    return { theirs, mine, margin: `差 ${formatMarginMillis(Math.max(0, theirs - mine))}` }
  return null
}
