import type { ViewKey } from '@/lib/navigation'
import { useSectTerms } from '@/training/teams/vocabulary'
import { VIEWS } from './views'

/** The names of the views. That of `groups` depends on whether the runner has chosen the martial-arts terms. */
export function useViewNames() {
  const { name } = useSectTerms()
  return (view: ViewKey): string =>
    view === 'groups' ? name('jianghu') : (VIEWS[view].tab?.[0] ?? VIEWS[view].name ?? '')
}
