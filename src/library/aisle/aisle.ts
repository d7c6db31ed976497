import type { LibrarySourceType } from '@/lib/api/library'
import type { EventZoneKey } from '../books/shelves'

/** What to show: the shelves of one source type, which the runner can change there, or those for one group of races */
export type AisleTarget = { zone: LibrarySourceType } | { project: EventZoneKey }
