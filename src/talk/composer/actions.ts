import {
  Activity,
  AtSign,
  ClipboardCheck,
  Flag,
  Footprints,
  Hand,
  HeartPulse,
  Image,
  MapPin,
  Paperclip,
  PartyPopper,
  Wallpaper,
} from '@lucide/vue'
import type { Component } from 'vue'
import { PipoIcon } from '@/ui/coach'

/** A team's discussion, or direct messages between two people */
export type TalkKind = 'team' | 'dm'

interface ComposerAction {
  key: string
  label: string
  icon: Component
  /** Offered only in this kind of conversation */
  only?: TalkKind
}

const ACTIONS = [
  { key: 'media', label: '图片', icon: Image },
  { key: 'file', label: '文件', icon: Paperclip },
  { key: 'location', label: '定位', icon: MapPin },
  { key: 'segmentPb', label: '赛段', icon: Flag },
  { key: 'status', label: '状态卡', icon: HeartPulse },
  { key: 'share', label: '训练 / 计划', icon: Activity },
  // Teams have sign-ups instead (`signup`).
  { key: 'invite', label: '约跑', icon: Footprints, only: 'dm' },
  { key: 'ai', label: '问Orv教练', icon: PipoIcon },
  { key: 'poke', label: '拍一拍', icon: Hand },
  { key: 'cheer', label: '加油', icon: PartyPopper },
  // Direct messages have no team mates to mention.
  { key: 'mention', label: '@ 队友', icon: AtSign, only: 'team' },
  { key: 'background', label: '背景', icon: Wallpaper },
  { key: 'signup', label: '活动报名', icon: ClipboardCheck, only: 'team' },
] as const satisfies readonly ComposerAction[]
/** `fromTeam` forwards plans and runs of a common team. Its button is below the others. */
export type ActionKey = (typeof ACTIONS)[number]['key'] | 'fromTeam'

const DIALOGS = ['location', 'segmentPb', 'status', 'background'] as const
/** Actions that open one of the composer's own dialogs */
export type DialogKey = (typeof DIALOGS)[number]
export const isDialog = (key: ActionKey): key is DialogKey => (DIALOGS as readonly ActionKey[]).includes(key)

/** Actions that the conversation around the composer handles */
export type ComposerFeature = Exclude<ActionKey, DialogKey | 'media' | 'file' | 'ai' | 'mention'>

export const composerActionsFor = (side: TalkKind) =>
  (ACTIONS as readonly (ComposerAction & { key: ActionKey })[]).filter(({ only }) => !only || only === side)
