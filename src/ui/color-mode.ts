import { computed, ref, watchEffect } from 'vue'
import { useStored } from '@/lib/storage'

export type ColorMode = 'light' | 'dark' | 'auto'

/** The runner's choice. The page's first script reads the same key, so that a dark page never flashes white. */
export const colorMode = useStored<ColorMode>('klvr.display.colorMode', (stored) =>
  stored === 'light' || stored === 'dark' ? stored : 'auto',
)

const darkSystem = globalThis.matchMedia?.('(prefers-color-scheme: dark)')
const systemIsDark = ref(darkSystem?.matches ?? false)
darkSystem?.addEventListener('change', (event) => {
  systemIsDark.value = event.matches
})

export const isDark = computed(() =>
  colorMode.value === 'auto' ? systemIsDark.value : colorMode.value === 'dark',
)

/** Keeps the class `dark` on the root element up to date; called once at the start. */
export const applyColorMode = () =>
  watchEffect(() => document.documentElement.classList.toggle('dark', isDark.value), { flush: 'sync' })
