import { ref } from 'vue'

/** True while home shows the tab 今日开练, unless the first steps are shown there */
export const isTodayShown = ref(false)
