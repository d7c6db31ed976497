import { ref } from 'vue'

/** The runner looks at today: not at the body or at charts, nor at the very first steps. */
export const isTodayShown = ref(false)
