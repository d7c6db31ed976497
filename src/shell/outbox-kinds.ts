import { guidedAnswers } from '@/activity/feeling/guided-answers'
import { activityImports } from '@/devices/open'
import { teamTalk } from '@/discussion/open'
import { friendsTalk } from '@/friends/open'
import { declinedSessions } from '@/inbox/open'
import type { OutboxKind } from '@/lib/outbox'
import { strengthLogOutbox } from '@/strength/log/open'

/** What is sent by itself once there is a network, whichever screen is open */
export const OUTBOX_KINDS = [
  strengthLogOutbox,
  activityImports,
  ...friendsTalk.kinds,
  ...teamTalk.kinds,
  declinedSessions,
  guidedAnswers,
] as readonly OutboxKind<never>[]
