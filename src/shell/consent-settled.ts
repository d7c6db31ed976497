import { ref } from 'vue'

/** True once nothing about consent is open any more; what must not show before it waits for this. */
export const consentSettled = ref(false)
