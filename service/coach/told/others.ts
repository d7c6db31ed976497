import { mateTellers } from './mates.ts'
import { meetingTellers } from './meetings.ts'
import { newSessionTellers } from './new-session.ts'
import { teamCareTellers } from './team-care.ts'
import { teamDayTellers } from './team-day.ts'
import { teamPeopleTellers } from './team-people.ts'
import { teamRunningTellers } from './team-running.ts'
import { teamSpeedTellers } from './team-speed.ts'
import { teamChangeTellers } from './team-changes.ts'
import type { Tellers } from './tellers.ts'

/** Of teammates and friends by their names, of the team and its sessions */

export const otherTellers: Tellers = {
  ...mateTellers,
  ...teamCareTellers,
  ...teamDayTellers,
  ...teamPeopleTellers,
  ...teamRunningTellers,
  ...teamSpeedTellers,
  ...meetingTellers,
  ...newSessionTellers,
  ...teamChangeTellers,
}
