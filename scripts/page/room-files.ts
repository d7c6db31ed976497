import vue from '@vitejs/plugin-vue'
import { build, type AliasOptions, type Rolldown } from 'vite'

/** What is loaded together, by who opens what. Whoever opens a room has home already. */
const OPENINGS = {
  page: ['main.ts', 'shell/ConsentGate.vue'],
  landing: [
    'shell/landing/LandingPage.vue',
    'shell/landing/scenes/index.ts',
    'shell/landing/flyby/LandingPipoFlyby.vue',
  ],
  home: [
    'shell/SignedIn.vue',
    'shell/prompts/Prompts.vue',
    'home/HomeView.vue',
    'inbox/TeamMarks.vue',
    'inbox/BellCount.vue',
    'segments/places/SessionPlaceRow.vue',
    'segments/hub/BestMoment.vue',
    'plans/race/left-conversation.ts',
    'coach/beside/CoachBeside.vue',
  ],
  /** Once somebody presses anything */
  firstPress: ['activity/ActivityDetailsView.vue', 'ui/ToastHost.vue', 'ui/AlertDialog.vue'],
  records: ['records/RecordsView.vue'],
  calendar: ['records/RecordsView.vue', 'calendar/CalendarView.vue', 'calendar/CalendarControls.vue'],
  plan: ['records/RecordsView.vue', 'plans/page/PlanPage.vue', 'calendar/CalendarControls.vue'],
  statistics: ['records/RecordsView.vue', 'records/statistics/TrainingStatisticsPanel.vue'],
  segments: ['records/RecordsView.vue', 'segments/hub/SegmentsPage.vue', 'segments/hub/SegmentActions.vue'],
  strength: ['records/RecordsView.vue', 'strength/tab/StrengthConditioningSection.vue'],
  run: [
    'activity/ActivityDetailsView.vue',
    'activity/ActivityTabs.vue',
    'maps/panel/MapPanel.vue',
    'maps/panel/map.ts',
    'records/plan-match/ActivityPlanMatchPanel.vue',
  ],
  routes: ['segments/places/RoutesPanel.vue', 'maps/panel/MapPanel.vue', 'maps/panel/map.ts'],
  library: ['library/LibraryPage.vue'],
  team: ['teams/GroupsView.vue', 'teams/overview/TeamOverviewView.vue'],
  talk: ['teams/GroupsView.vue', 'teams/discussion/TeamDiscussionPage.vue'],
  friends: ['teams/GroupsView.vue', 'friends/FriendsPanel.vue', 'friends/chat/FriendChat.vue'],
  coach: ['coach/page/CoachPage.vue', 'coach/reply/MarkdownMessage.vue'],
  inbox: ['inbox/InboxDesk.vue'],
  settings: ['settings/sheet/SettingsDesk.vue'],
}
type Opening = keyof typeof OPENINGS | 'elsewhere'

/** Modules that come in one file */
interface Together {
  /** Who needs them */
  openings: ReadonlySet<Opening>
  modules: readonly string[]
  size: number
}

/** In characters of source: two files become one where that saves more requests than it adds to rooms without need. */
const REQUEST_COST = 10_000

/**
 * The groups for `codeSplitting`: what the same rooms need is one file, else a room would fetch a hundred scraps. Only a
 * build can tell, once it has dropped what nobody uses: a first one runs for that alone.
 */
export async function roomFiles(alias: AliasOptions, input: string[]) {
  const built = await build({
    configFile: false,
    logLevel: 'error',
    plugins: [vue()],
    resolve: { alias },
    build: { write: false, minify: false, rolldownOptions: { input, output: { preserveModules: true } } },
  })
  const { output } = built as Rolldown.RolldownOutput
  const files = joinFiles(filesByNeed(output.filter((file) => file.type === 'chunk')))
  // A file takes along whatever its modules import, so what most rooms need is filled first.
  return [...files]
    .sort((one, other) => rank(other) - rank(one))
    .map(({ openings, modules }, place, { length }) => {
      const rooms = [...openings].filter((opening) => opening !== 'elsewhere')
      const held = new Set(modules)
      return {
        name: rooms.length === 1 ? rooms[0]! : 'shared',
        test: (id: string) => held.has(id),
        priority: length - place,
      }
    })
}

const rank = ({ openings }: Together) =>
  openings.has('page') ? Infinity : openings.has('home') ? Number.MAX_VALUE : openings.size

/** One file for all that the same openings need. Each of these chunks is a module. */
function filesByNeed(chunks: readonly Rolldown.OutputChunk[]): Together[] {
  const named = new Map(chunks.map((chunk) => [chunk.fileName, chunk]))
  function neededBy(entries: readonly Rolldown.OutputChunk[]) {
    const needed = new Set(entries)
    for (const { imports } of needed)
      for (const name of imports) if (named.has(name)) needed.add(named.get(name)!)
    return needed
  }
  const entriesOf = (paths: readonly string[]) =>
    chunks.filter(({ moduleIds }) =>
      moduleIds.some((id) => paths.some((path) => id.endsWith(`/src/${path}`))),
    )

  const known = new Set(entriesOf(Object.values(OPENINGS).flat()))
  const lazy = new Set(chunks.flatMap(({ dynamicImports }) => dynamicImports))
  const needs = new Map<Opening, ReadonlySet<Rolldown.OutputChunk>>([
    ...Object.entries(OPENINGS).map(
      ([name, paths]) => [name as Opening, neededBy(entriesOf(paths))] as const,
    ),
    ['elsewhere', neededBy(chunks.filter((chunk) => lazy.has(chunk.fileName) && !known.has(chunk)))],
  ])

  const files = new Map<string, Together>()
  for (const chunk of chunks) {
    const openings = placeFor([...needs.keys()].filter((opening) => needs.get(opening)!.has(chunk)))
    // What only dialogs need comes with them.
    if (openings.every((opening) => opening === 'elsewhere')) continue
    const { modules = [], size = 0 } = files.get(openings.join()) ?? {}
    files.set(openings.join(), {
      openings: new Set(openings),
      // They begin the app: no other page may load them.
      modules: [...modules, ...chunk.moduleIds.filter((id) => !/(index.html|src.main.ts)$/.test(id))],
      size: size + chunk.code.length,
    })
  }
  return [...files.values()]
}

/** What is there already is in no other file, and a first visit fetches two: its own, and what runners need too. */
function placeFor(openings: readonly Opening[]): readonly Opening[] {
  const has = (opening: Opening) => openings.includes(opening)
  if (has('page')) return ['page']
  if (has('landing'))
    return openings.every((opening) => opening === 'landing' || opening === 'elsewhere')
      ? ['landing']
      : ['page']
  return has('home') ? ['home'] : openings
}

/** The first visit and home hold nothing that they don't need. */
const isStart = ({ openings }: Together) =>
  (['page', 'landing', 'home'] as const).some((start) => openings.has(start))

/** Joins the two that win most by it, until none do. */
function joinFiles(files: readonly Together[]): readonly Together[] {
  let most = 0
  let joined = files
  for (const [at, one] of files.entries())
    for (const other of files.slice(at + 1)) {
      if (isStart(one) || isStart(other)) continue
      const openings = new Set([...one.openings, ...other.openings])
      const saved = one.openings.size + other.openings.size - openings.size
      const unneeded =
        one.size * (openings.size - one.openings.size) + other.size * (openings.size - other.openings.size)
      const win = saved * REQUEST_COST - unneeded
      if (win <= most) continue
      most = win
      const both = { openings, modules: [...one.modules, ...other.modules], size: one.size + other.size }
      joined = [...files.filter((file) => file !== one && file !== other), both]
    }
  return joined === files ? files : joinFiles(joined)
}
