import { innerPages, type InnerPages, type PageKey, type ViewKey } from '@/lib/navigation'

/** The page beside which the coach is shown */
export type Surface = ViewKey | PageKey | InnerPages['training']

/** Within the training page, the calendar and the plan have suggested questions of their own. */
export function surfaceOf(screen: ViewKey | PageKey): Surface {
  const { training: page } = innerPages
  return screen === 'training' && (page === 'calendar' || page === 'plan') ? page : screen
}
