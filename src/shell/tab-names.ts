import type { ViewKey } from '@/lib/navigation'
import { useSectTerms } from '@/training/teams/vocabulary'
import { VIEWS } from './views'

/** The names of the views. That of `groups` depends on the words that the runner has chosen for teams. */
export function useViewNames() {
  const { name } = useSectTerms()
  return (view: ViewKey): string =>
    view === 'groups' ? name('jianghu') : (VIEWS[view].tab?.[0] ?? VIEWS[view].name ?? '')
}
