import { defineConfig } from 'oxlint'

/** Who may import whom: a room knows those before it, never those after it. */

export const FLOORS = [
  ['lib'],
  ['ui'],
  ['capture', 'charts', 'maps'],
  ['training'],
  ['talk'],
  ['visuals', 'devices', 'profile', 'body', 'library'],
  ['export'],
  ['sharing'],
  ['plans'],
  ['editing'],
  ['strength'],
  ['records'],
  ['home'],
  ['segments'],
  ['activity'],
  ['calendar'],
  ['coach'],
  ['discussion', 'friends'],
  ['teams'],
  ['inbox'],
  ['growth'],
  ['settings'],
  ['shell', 'kit'],
]

/** The ground floor's own order: what lies free in it comes first. */
export const GROUND = [
  [''],
  ['host'],
  ['telemetry'],
  ['requests'],
  ['api', 'coach', 'form', 'outbox'],
  ['account'],
]

export const SERVICE = [
  ['plan-maker'],
  ['runs'],
  ['maps', 'training'],
  ['profile', 'corrections', 'devices', 'imports', 'strength'],
  ['teams'],
  ['library'],
  ['visibility'],
  ['body'],
  ['figures'],
  ['plans'],
  ['visuals'],
  ['coach'],
  ['account'],
  ['segments'],
  ['places'],
  ['talk'],
  ['discussion', 'friends'],
  ['growth', 'exercise-demos'],
  ['routes'],
]

/**
 * Types may come from anywhere, and so may what opens a room from outside: its `open.ts` and components loaded on
 * demand. That no other component comes from above is held by `scripts/rooms.test.ts`.
 * @param {string[][]} order
 * @param {string} folder
 * @param {(room: string) => string[]} within
 * @param {string[]} above What stands above them all: a later override takes the place of an earlier one.
 */
const holdOrder = (order, folder, within, above = []) =>
  order.slice(0, -1).flatMap((floor, index) =>
    floor.map((room) => ({
      files: [room ? `${folder}/${room}/**` : `${folder}/*`],
      rules: {
        'typescript/no-restricted-imports': [
          'error',
          {
            patterns: [
              {
                group: [
                  ...order
                    .slice(index + 1)
                    .flat()
                    .flatMap(within),
                  ...above,
                ],
                allowTypeImports: true,
                message: `${room || folder} stands below this room: see the order in oxlint.config.js.`,
              },
            ],
          },
        ],
      },
    })),
  )

/** @param {string} room */
const roomFrom = (room) => [`@/${room}`, `@/${room}/**`, `!@/${room}/**/open`, `!@/${room}/**/*.vue`]

const NEVER = ['alert', 'confirm', 'prompt', 'structuredClone']

export default defineConfig({
  plugins: ['typescript', 'unicorn', 'import', 'vue', 'vitest'],
  categories: { correctness: 'error', suspicious: 'warn' },
  rules: {
    'import/no-cycle': ['error', { ignoreTypes: true }],
    'import/no-duplicates': ['error', { preferInline: true }],
    'import/no-unassigned-import': 'off',
    'typescript/no-explicit-any': 'error',
    'typescript/no-non-null-assertion': 'off',
    'eslint/no-console': 'off',
    'eslint/no-shadow': 'off',
    'eslint/no-unused-vars': [
      'error',
      { argsIgnorePattern: '^_', varsIgnorePattern: '^_', ignoreRestSiblings: true },
    ],
    'eslint/no-restricted-globals': ['error', ...NEVER],
    'unicorn/no-array-sort': 'off',
    'unicorn/no-array-reverse': 'off',
    'unicorn/consistent-function-scoping': 'off',
    'vitest/require-mock-type-parameters': 'off',
  },
  ignorePatterns: ['dist', 'src/ui/fonts'],
  overrides: [
    ...holdOrder(FLOORS, 'src', roomFrom),
    ...holdOrder(GROUND, 'src/lib', (room) => [`**/${room}/**`], FLOORS.slice(1).flat().flatMap(roomFrom)),
    ...holdOrder(SERVICE, 'service', (room) => [`../${room}/**`, `../../${room}/**`]),
    {
      files: ['src/**/*.ts', 'src/**/*.vue'],
      excludeFiles: ['**/*.test.ts', 'src/lib/storage.ts'],
      // What stays on a device is named in `src/lib/storage-keys.ts`.
      rules: { 'eslint/no-restricted-globals': ['error', ...NEVER, 'localStorage', 'sessionStorage'] },
    },
    { files: ['**/*.test.ts'], rules: { 'typescript/no-restricted-imports': 'off' } },
  ],
})
