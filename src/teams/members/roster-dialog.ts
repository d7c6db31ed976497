import type { NamedMember } from '@/training/teams/own-teams'

/** The dialogs that the roster can open */
export type RosterDialog =
  | { what: 'body' | 'analysis'; member: NamedMember }
  | { what: 'injury'; injuryId: number }
  | { what: 'sharing' }
