import { definePanel } from '@/lib/panels'

export const memoryPanel = definePanel('coach-memory', () => import('./MemoryDesk.vue'))

/** What the coach remembers, and what he notes himself: to read, to mend, to throw away */
export const openMemory = () => memoryPanel.open()
