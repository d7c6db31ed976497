import type { ViewKey } from '@/lib/navigation'
import { useSectTerms } from '@/training/teams/vocabulary'
import { VIEWS } from './views'

/** What the views are called; the runner chooses the words of teams. */
export function useTabNames() {
  const { name } = useSectTerms()
  return (view: ViewKey): string =>
    view === 'groups' ? name('jianghu') : (VIEWS[view].tab?.[0] ?? VIEWS[view].name ?? '')
}
