import type { Component } from 'vue'

export interface MenuEntry {
  label: string
  icon: Component
  run: () => unknown
  /** Stands at the end of its row */
  badge?: Component
}
