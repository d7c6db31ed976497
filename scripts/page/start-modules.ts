import vue from '@vitejs/plugin-vue'
import { build, type AliasOptions, type Rolldown } from 'vite'

/** Who opens the page needs all of this at once: one file each, which holds nothing else. */
const ALWAYS = ['main.ts', 'shell/ConsentGate.vue']
const SIGNED_OUT = [
  'shell/landing/LandingPage.vue',
  'shell/landing/scenes/index.ts',
  'shell/landing/flyby/LandingPipoFlyby.vue',
]
const SIGNED_IN = [
  'shell/SignedIn.vue',
  'shell/prompts/Prompts.vue',
  'home/HomeView.vue',
  'coach/beside/CoachBeside.vue',
]

type StartFile = 'page' | 'landing' | 'home'

/**
 * Which of these files a module goes into. Only a build can tell, once it has dropped what nobody uses: a first one runs
 * for that alone.
 */
export async function startModules(
  alias: AliasOptions,
  input: string[],
): Promise<(id: string) => StartFile | null> {
  const built = await build({
    configFile: false,
    logLevel: 'error',
    plugins: [vue()],
    resolve: { alias },
    build: { write: false, minify: false, rolldownOptions: { input } },
  })
  const { output } = built as Rolldown.RolldownOutput
  const chunks = new Map(output.flatMap((file) => (file.type === 'chunk' ? [[file.fileName, file]] : [])))

  function neededBy(entries: readonly string[]): Set<string> {
    const isEntry = (id: string) => entries.some((entry) => id.endsWith(`/src/${entry}`))
    const needed = new Set([...chunks.values()].filter(({ moduleIds }) => moduleIds.some(isEntry)))
    for (const { imports } of needed)
      for (const name of imports) if (chunks.has(name)) needed.add(chunks.get(name)!)
    return new Set([...needed].flatMap(({ moduleIds }) => moduleIds))
  }
  const [always, signedOut, signedIn] = [ALWAYS, SIGNED_OUT, SIGNED_IN].map(neededBy) as [
    Set<string>,
    Set<string>,
    Set<string>,
  ]
  return (id) => {
    // They begin the app: no other page may load them.
    if (/(index.html|src.main.ts)$/.test(id)) return null
    if (always.has(id) || (signedOut.has(id) && signedIn.has(id))) return 'page'
    return signedOut.has(id) ? 'landing' : signedIn.has(id) ? 'home' : null
  }
}
