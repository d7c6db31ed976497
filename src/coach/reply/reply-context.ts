import type { InjectionKey } from 'vue'
import type { MessageSource } from '@/lib/api/coach'
import type { LiveNumberIndex } from './live/live-numbers'

/** What the marks inside an answer need to know about it */
export interface ReplyContext {
  readonly messageId?: string
  readonly sources?: readonly MessageSource[] | null
  readonly liveNumbers?: LiveNumberIndex | null
  /** Where the answer is shown, for telemetry */
  readonly surface?: string
}
export const REPLY_CONTEXT: InjectionKey<ReplyContext> = Symbol('reply')
