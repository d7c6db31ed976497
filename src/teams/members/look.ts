import type { NamedMember } from '../useTeam'

/** What the roster opens over itself */
export type Look =
  | { what: 'body' | 'analysis'; member: NamedMember }
  | { what: 'injury'; injuryId: number }
  | { what: 'sharing' }
