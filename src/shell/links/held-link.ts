import { readStored, writeStored } from '@/lib/storage'

/** A link that was opened waits here until somebody is signed in; a newer one takes its place, a sign-out removes it. */
const KEY = 'klvr_pending_app_url'

export const readHeldLink = () => readStored(KEY)
export const holdLink = (address: string | null) => void writeStored(KEY, address)
