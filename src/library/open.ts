import { toast } from '@/lib/toast'

/** A book of the library is known by its title, a runner's own by its id. */
export type BookSource = { kind: 'library'; title: string } | { kind: 'upload'; id: number; title: string }

/** How any room opens a book to read. */
export function openBook(
  source: BookSource,
  _how: {
    from?: 'shelf' | 'home' | 'library' | 'upload' | 'coach'
    landing?: { part: number; anchor?: string | null; quote?: string | null } | null
  } = {},
) {
  toast.info(`《${source.title}》`)
}
