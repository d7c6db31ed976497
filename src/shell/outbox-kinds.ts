import { guidedAnswers } from '@/activity/feeling/guided-answers'
import { activityImports } from '@/devices/open'
import { discussionOutbox } from '@/discussion/open'
import { directMessageOutbox } from '@/friends/open'
import { declinedSessions } from '@/inbox/open'
import type { OutboxKind } from '@/lib/outbox'
import { strengthLogOutbox } from '@/strength/log/open'

/** What is sent by itself once there is a network, whichever screen is open */
export const OUTBOX_KINDS = [
  strengthLogOutbox,
  activityImports,
  ...directMessageOutbox.kinds,
  ...discussionOutbox.kinds,
  declinedSessions,
  guidedAnswers,
] as readonly OutboxKind<never>[]
