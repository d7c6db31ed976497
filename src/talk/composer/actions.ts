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

/** What can be sent besides words */

export type TalkKind = 'team' | 'dm'

interface ComposerAction {
  key: string
  label: string
  icon: Component
  /** The other side has no use for it. */
  only?: TalkKind
}

const ACTIONS = [
  { key: 'media', label: '图片', icon: Image },
  { key: 'file', label: '文件', icon: Paperclip },
  { key: 'location', label: '定位', icon: MapPin },
  { key: 'segmentPb', label: '赛段', icon: Flag },
  { key: 'status', label: '状态卡', icon: HeartPulse },
  { key: 'share', label: '训练 / 计划', icon: Activity },
  // In a team that is a session of its plan.
  { key: 'invite', label: '约跑', icon: Footprints, only: 'dm' },
  { key: 'ai', label: '问Orv教练', icon: PipoIcon },
  { key: 'poke', label: '拍一拍', icon: Hand },
  { key: 'cheer', label: '加油', icon: PartyPopper },
  // Between two everybody knows who is meant.
  { key: 'mention', label: '@ 队友', icon: AtSign, only: 'team' },
  { key: 'background', label: '背景', icon: Wallpaper },
  { key: 'signup', label: '活动报名', icon: ClipboardCheck, only: 'team' },
] as const satisfies readonly ComposerAction[]
/** What a common team has is offered below the others. */
export type ActionKey = (typeof ACTIONS)[number]['key'] | 'fromTeam'

const DIALOGS = ['location', 'segmentPb', 'status', 'background'] as const
/** Needs nothing but the composer */
export type DialogKey = (typeof DIALOGS)[number]
export const isDialog = (key: ActionKey): key is DialogKey => (DIALOGS as readonly ActionKey[]).includes(key)

/** Needs what only the conversation around it knows */
export type Feature = Exclude<ActionKey, DialogKey | 'media' | 'file' | 'ai' | 'mention'>

export const composerActionsFor = (side: TalkKind) =>
  (ACTIONS as readonly (ComposerAction & { key: ActionKey })[]).filter(({ only }) => !only || only === side)
