import { createApp } from 'vue'
import PublicThoughtPage from './PublicThoughtPage.vue'

/**
 * Shows the public page of a thought without starting the app. `onEnter` is called if the visitor wants to read the
 * book in the app.
 */
export function showPublicThought(thoughtId: number, onEnter: () => void) {
  createApp(PublicThoughtPage, { thoughtId, onEnter }).mount('#app')
}
