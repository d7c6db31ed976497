import { innerPages, type InnerPages, type PageKey, type ViewKey } from '@/lib/navigation'

/** What the coach stands beside */
export type Surface = ViewKey | PageKey | InnerPages['training']

/** He has questions of their own for what is planned. */
export function surfaceOf(place: ViewKey | PageKey): Surface {
  const { training: page } = innerPages
  return place === 'training' && (page === 'calendar' || page === 'plan') ? page : place
}
