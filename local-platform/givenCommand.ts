/** The settings that decide which workspace a command opens. */
const PLACES = ['PORT', 'HALVO_DATA']

const quoted = (word: string) =>
  /^[\w@%+=:,./-]+$/.test(word) ? word : `'${word.replaceAll("'", String.raw`'\''`)}'`

/**
 * The command that was typed, with more settings in front. Somebody who copies it opens the same
 * workspace.
 */
export function commandWith(
  settings: Readonly<Record<string, string>>,
  { env, argv }: Pick<NodeJS.Process, 'env' | 'argv'> = process,
): string {
  const places = PLACES.filter((name) => env[name]).map((name) => [name, env[name] ?? ''] as const)
  const before = Object.entries({ ...Object.fromEntries(places), ...settings })
  const script = env.npm_lifecycle_event ?? 'start'
  const words = argv.slice(2)
  return [
    ...before.map(([name, value]) => `${name}=${quoted(value)}`),
    script === 'start' ? 'npm start' : `npm run ${script}`,
    ...(words.length > 0 ? ['--', ...words.map(quoted)] : []),
  ].join(' ')
}
