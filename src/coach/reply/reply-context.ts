import type { InjectionKey } from 'vue'
import type { MessageSource } from '@/lib/api/coach'
import type { LiveNumberIndex } from './live/live-numbers'

/** What the marks inside an answer need to know of it */
export interface ReplyContext {
  readonly messageId?: string
  readonly sources?: readonly MessageSource[] | null
  readonly liveNumbers?: LiveNumberIndex | null
  /** Where it is read, for telemetry */
  readonly surface?: string
}
export const REPLY_CONTEXT: InjectionKey<ReplyContext> = Symbol('reply')
