import type { NamedMember } from '@/training/teams/own-teams'

/** What the roster opens over itself */
export type Look =
  | { what: 'body' | 'analysis'; member: NamedMember }
  | { what: 'injury'; injuryId: number }
  | { what: 'sharing' }
