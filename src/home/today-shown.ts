import { ref } from 'vue'

/** True while home shows today's training: not while it shows another tab or the first steps */
export const isTodayShown = ref(false)
