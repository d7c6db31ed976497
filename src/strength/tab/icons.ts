/*
 * Maps each strength kind to the icon component that stands for it; the `Record` type makes a kind
 * without an icon a compile error.
 */
import { Dumbbell, Footprints, RefreshCw, StretchHorizontal, Target, Zap } from '@lucide/vue'
import type { Component } from 'vue'
import type { StrengthKind } from '@/training/strength/category'

export const STRENGTH_CATEGORY_ICONS: Readonly<Record<StrengthKind, Component>> = {
  STRENGTH: Dumbbell,
  POWER: Zap,
  AGILITY: Footprints,
  CORE: Target,
  MOBILITY: StretchHorizontal,
  METCON: RefreshCw,
}
