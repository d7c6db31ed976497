import { definePanel } from '@/lib/panels'

export const memoryPanel = definePanel('coach-memory', () => import('./MemoryDesk.vue'))

/** Shows what the coach remembers about the runner, to read, edit and delete. */
export const openMemory = () => memoryPanel.open()
