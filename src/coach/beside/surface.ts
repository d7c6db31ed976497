import { innerPage, type InnerPage, type PageKey, type ViewKey } from '@/lib/navigation'

/** What the coach stands beside */
export type Surface = ViewKey | PageKey | InnerPage

/** He has questions of their own for what is planned. */
export function surfaceOf(place: ViewKey | PageKey): Surface {
  const isPlanning = innerPage.value === 'calendar' || innerPage.value === 'plan'
  return place === 'training' && isPlanning ? innerPage.value! : place
}
