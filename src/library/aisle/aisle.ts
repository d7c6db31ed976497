import type { LibrarySourceType } from '@/lib/api/library'
import type { EventZoneKey } from '../books/shelves'

/** Which shelves to show: those of one source type, until the runner picks another, or those for one group of races */
export type AisleTarget = { zone: LibrarySourceType } | { project: EventZoneKey }
