import { createPinia } from 'pinia'
import { createApp } from 'vue'
import SharedPage from './SharedPage.vue'

/** Whoever follows a link sees this page and nothing else of the app. */
export function showShared(token: string) {
  createApp(SharedPage, { token }).use(createPinia()).mount('#app')
}
