import { defineConfig } from 'oxlint'

/** Import order: each room may import only from rooms listed before it. */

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

/** The order within `src/lib`; the empty name stands for the files directly in it. */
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
 * Makes each room's overrides. Types may be imported from any room, and so may a room's `open.ts` and components that
 * are loaded on demand; `scripts/rooms.test.ts` checks that no other component is imported from a later room.
 * @param {string[][]} order
 * @param {string} folder
 * @param {(room: string) => string[]} within
 * @param {string[]} above Imports forbidden to all of these rooms; repeated here, because a later override replaces an earlier one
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
      // Use the functions that check `src/lib/storage-keys.ts`.
      rules: { 'eslint/no-restricted-globals': ['error', ...NEVER, 'localStorage', 'sessionStorage'] },
    },
    { files: ['**/*.test.ts'], rules: { 'typescript/no-restricted-imports': 'off' } },
  ],
})
