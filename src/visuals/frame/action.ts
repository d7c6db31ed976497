import { inject, provide, type InjectionKey } from 'vue'
import { trackEvent } from '@/lib/telemetry'

/**
 * How a picture asks the coach something on the runner's behalf, without knowing where it stands: in the latest answer
 * it can, in an earlier one it shows what was offered then, and in what somebody shared it is only looked at.
 */
export interface VisualActionContext {
  /** The coach would take a question now. */
  readonly canSend: boolean
  /** The runner has asked something else since. */
  readonly isHistoryLocked: boolean
  /** As the runner's next words; false where nobody takes them */
  send: (text: string, meta?: VisualActionMeta) => boolean
  trackOption: (kind: string, optionKey: string) => void
  trackMethodToggle: (kind: string, open: boolean) => void
}

export interface VisualActionMeta {
  originVisualKind: string
  /** Such as review_cluster */
  actionKind: string
  optionKey?: string
}

const READ_ONLY: VisualActionContext = {
  canSend: false,
  isHistoryLocked: false,
  send: () => false,
  trackOption() {},
  trackMethodToggle() {},
}

const HOST: InjectionKey<VisualActionContext> = Symbol('visual-action')
export const useVisualAction = (): VisualActionContext => inject(HOST, READ_ONLY)

/** Read whenever a picture wants to know, so that it follows the conversation. */
interface Host {
  /** Somebody could answer at all. */
  enabled: () => boolean
  busy: () => boolean
  /** In the latest answer */
  isOpen: () => boolean
  surface: () => string
  onSend: (text: string, originVisualKind?: string) => void
}

export function provideVisualActionHost({ enabled, busy, isOpen, surface, onSend }: Host) {
  const isHeard = () => enabled() && surface() !== ''
  provide(HOST, {
    get canSend() {
      return enabled() && isOpen() && !busy()
    },
    get isHistoryLocked() {
      return enabled() && !isOpen()
    },
    send(text, meta) {
      const words = text.trim()
      if (!words || !this.canSend) return false
      if (meta && isHeard()) {
        const { originVisualKind: kind, actionKind, optionKey } = meta
        trackEvent('signature_action_clicked', {
          kind,
          actionKind,
          ...(optionKey !== undefined && { optionKey }),
          surface: surface(),
        })
      }
      onSend(words, meta?.originVisualKind)
      return true
    },
    trackOption(kind, optionKey) {
      if (isHeard()) trackEvent('signature_option_selected', { kind, optionKey, surface: surface() })
    },
    trackMethodToggle(kind, open) {
      if (isHeard()) trackEvent('signature_method_toggled', { kind, open, surface: surface() })
    },
  })
}
