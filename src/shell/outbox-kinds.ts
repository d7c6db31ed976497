import { activityImports } from '@/devices/open'
import type { OutboxKind } from '@/lib/outbox'
import { strengthLogs } from '@/strength/log/open'

/** What goes by itself when there is a network again, whatever is on the screen */
export const OUTBOX_KINDS = [strengthLogs, activityImports] as readonly OutboxKind<never>[]
