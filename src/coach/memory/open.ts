import { definePanel } from '@/lib/panels'

export const memoryPanel = definePanel('coach-memory', () => import('./MemoryDesk.vue'))

/** Shows what the coach remembers and has noted himself, to read, edit and delete. */
export const openMemory = () => memoryPanel.open()
