import { buildAppUrl } from '@/lib/host/links'
import { readStored, writeStored } from '@/lib/storage'
import type { OpenedTeamPlan } from '@/sharing/public/start'

/** A link that was opened waits here until somebody is signed in; a newer one takes its place, a sign-out removes it. */
const KEY = 'klvr_pending_app_url'

export const readHeldLink = () => readStored(KEY)
export const holdLink = (address: string | null) => void writeStored(KEY, address)

/** From the page of a shared session into the app */
export const teamPlanLink = ({ teamId, planId, date, isNew }: OpenedTeamPlan) =>
  buildAppUrl(`/t/${teamId}/plan/${planId}`, { date, joined: isNew || null })
