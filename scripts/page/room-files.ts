import vue from '@vitejs/plugin-vue'
import { build, type AliasOptions, type Rolldown } from 'vite'

/**
 * What is loaded together when somebody opens a part of the app. For all parts after `home` in this list, the modules
 * of `home` are already loaded. This decides which modules share a file; a new view needs a row.
 */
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
    'plans/race/temporary-conversation.ts',
    'coach/beside/CoachBeside.vue',
  ],
  /** Loaded after the first press on anything */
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
  inbox: ['inbox/InboxDialog.vue'],
  settings: ['settings/sheet/PersonalSettingsPanel.vue'],
}
type Opening = keyof typeof OPENINGS | 'elsewhere'

/** Modules that are bundled into one file */
interface Together {
  /** The parts of the app that need these modules */
  openings: ReadonlySet<Opening>
  modules: readonly string[]
  size: number
}

/** One more request costs as much as this many characters of code that isn't needed. */
const REQUEST_COST = 10_000

/**
 * The groups for `codeSplitting`: modules that the same rooms need go into one file, or each room would load a hundred
 * small ones. Which modules are needed is only known after unused code has been removed, so a first build runs just for
 * that.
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
  // A group also takes what its modules import. So the more rooms need a group, the earlier it comes.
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

/** Groups modules by the set of openings that need them. The chunks come from a build with one module in each. */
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
    // The bundler decides where modules go that none of `OPENINGS` needs.
    if (openings.every((opening) => opening === 'elsewhere')) continue
    const { modules = [], size = 0 } = files.get(openings.join()) ?? {}
    files.set(openings.join(), {
      openings: new Set(openings),
      // Entry modules start the app, so no other page may load them.
      modules: [...modules, ...chunk.moduleIds.filter((id) => !/(index.html|src.main.ts)$/.test(id))],
      size: size + chunk.code.length,
    })
  }
  return [...files.values()]
}

/**
 * Leaves out openings at which the module is already loaded. The landing page has at most two files, because modules
 * that it shares with other openings go into the file of `page`.
 */
function placeFor(openings: readonly Opening[]): readonly Opening[] {
  const has = (opening: Opening) => openings.includes(opening)
  if (has('page')) return ['page']
  if (has('landing'))
    return openings.every((opening) => opening === 'landing' || opening === 'elsewhere')
      ? ['landing']
      : ['page']
  return has('home') ? ['home'] : openings
}

/** Files that are never joined with others, because that would delay the first visit and home */
const isStart = ({ openings }: Together) =>
  (['page', 'landing', 'home'] as const).some((start) => openings.has(start))

/** Joins the two files for which that saves most, and repeats this until it saves nothing more. */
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
