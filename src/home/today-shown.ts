import { ref } from 'vue'

/** Home is on its tab 今日开练, and the first steps aren't shown there. Stays true while another view is open. */
export const isTodayShown = ref(false)
