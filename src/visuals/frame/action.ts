import { inject, provide, type InjectionKey } from 'vue'
import { trackEvent } from '@/lib/telemetry'

/**
 * Lets pictures ask the coach something for the runner. In the coach's latest answer they can send questions, in an
 * earlier one they only show what was offered then, and anywhere else they are read-only.
 */
export interface VisualActionContext {
  /** The picture can send a question now. */
  readonly canSend: boolean
  /** The runner has sent another message since. Always false in a read-only conversation. */
  readonly isHistoryLocked: boolean
  /** Sends the text as the runner's next message; false if that isn't possible. */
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

/** Functions, because their results change while the conversation goes on */
interface Host {
  /** The conversation isn't read-only. */
  enabled: () => boolean
  busy: () => boolean
  /** The picture is in the latest answer. */
  isOpen: () => boolean
  surface: () => string
  onSend: (text: string, originVisualKind?: string) => void
}

export function provideVisualActionHost({ enabled, busy, isOpen, surface, onSend }: Host) {
  const isTracked = () => enabled() && surface() !== ''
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
      if (meta && isTracked()) {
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
      if (isTracked()) trackEvent('signature_option_selected', { kind, optionKey, surface: surface() })
    },
    trackMethodToggle(kind, open) {
      if (isTracked()) trackEvent('signature_method_toggled', { kind, open, surface: surface() })
    },
  })
}
