import type { LibrarySourceType } from '@/lib/api/library'
import type { EventZoneKey } from '../books/shelves'

/** What to show: all books of one source type, or all that serve the same races */
export type AisleTarget = { zone: LibrarySourceType } | { project: EventZoneKey }
