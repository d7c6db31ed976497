import { createPinia } from 'pinia'
import { createApp } from 'vue'
import PublicThoughtPage from './PublicThoughtPage.vue'

/**
 * Shows only the public page of a thought, without the rest of the app. `onEnter` is called if the visitor wants to
 * read on.
 */
export function showPublicThought(thoughtId: number, onEnter: () => void) {
  createApp(PublicThoughtPage, { thoughtId, onEnter }).use(createPinia()).mount('#app')
}
