import { createPinia } from 'pinia'
import { createApp } from 'vue'
import PublicThoughtPage from './PublicThoughtPage.vue'

/** Whoever scans a card sees this page and nothing else of the app. `onEnter` is told who wants to read on. */
export function showPublicThought(thoughtId: number, onEnter: () => void) {
  createApp(PublicThoughtPage, { thoughtId, onEnter }).use(createPinia()).mount('#app')
}
