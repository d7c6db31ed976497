import type { LibrarySourceType } from '@/lib/api/library'
import type { EventZoneKey } from '../books/shelves'

/** Into one of the three zones, or along the shelves of one race */
export type AisleTarget = { zone: LibrarySourceType } | { project: EventZoneKey }
