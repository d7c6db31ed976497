import type { SegmentNotice } from '@/lib/api/segments'
import { formatMarginMillis } from '../segment/texts'

/** The times of both runners and the difference; null if one of them isn't known, and for other kinds of notices */
export function duelOf({ kind, otherElapsedMillis: theirs, myElapsedMillis: mine }: SegmentNotice) {
  if (theirs == null || mine == null) return null
  if (kind === 'OVERTAKEN')
    return { theirs, mine, margin: `快 ${formatMarginMillis(Math.max(0, mine - theirs))}` }
  if (kind === 'CLOSE')
    return { theirs, mine, margin: `差 ${formatMarginMillis(Math.max(0, theirs - mine))}` }
  return null
}
