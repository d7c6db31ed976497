/*
 * Describes one menu item: its label, its icon and its action.
 */
import type { Component } from 'vue'

export interface MenuEntry {
  label: string
  icon: Component
  run: () => unknown
}
