import type { SavedCalendarExport } from '../../src/lib/api/calendar-exports.ts'
import type { ServiceContext } from '../responses.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { worldPart } from '../world.ts'

/** Training calendars that runners saved as files */
interface SavedExport {
  userId: number
  record: SavedCalendarExport
  file: File
}

export const savedExports = worldPart('calendar-exports', () => new Map<number, SavedExport>())

/** Finds only the caller's own exports, so that those of others are refused like missing ones. */
export function savedExport(c: ServiceContext, id: unknown = c.req.param('id')): SavedExport | undefined {
  const found = savedExports(c.get('world')).get(Number(id))
  return found?.userId === userIdOf(c) ? found : undefined
}
