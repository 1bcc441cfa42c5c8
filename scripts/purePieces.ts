import type { Plugin } from 'vite'

/**
 * Removes unused code of the router from every first load. The bundler can't do this itself,
 * because it looks as if it had side effects.
 * The application only uses plain routes, without data loading by route and without the hints for
 * developers. To use these, remove the last four lines.
 */
export const keepPlainRoutes = (library: string): string =>
  library
    .replace(/^\w+\.displayName = "\w+";$/gm, '')
    .replace(/ = (React\w*\.(?:forwardRef|createContext|memo|lazy)\()/g, ' = /* @__PURE__ */ $1')
    .replace(
      /^(var \w+ = )(class extends React\w*\.Component \{$[^]*?^\});$/gm,
      '$1/* @__PURE__ */ (() => $2)();',
    )
    .replace(/^var ENABLE_DEV_WARNINGS = true;$/m, 'var ENABLE_DEV_WARNINGS = false;')
    .replace(/^\w+\.contextType = \w+;$/gm, '')
    .replace(/^ {2}let dataRouterState = dataRouterOpts\?\.state;$/m, '  const dataRouterState = void 0;')
    .replace(/return shouldPrefetch && .*: link;$/m, 'return link;')

/** Keeps only the lines of an icon. Its names and the keys of the lines aren't used. */
export const keepLines = (icon: string): string =>
  icon
    .replace(/^__iconData\.node;$/m, '')
    .replace(/^ {2}(?:name: "[\w-]+"|size: 24),\n/gm, '')
    .replace(/,\s+aliases: \[[^\]]*\]/, '')
    .replace(/,\s+key: "\w+"/g, '')

/** Removes unused code from the libraries that every first load contains. */
export const purePieces = (): Plugin[] => [
  {
    name: 'halvo-plain-routes',
    apply: 'build',
    transform: { filter: { id: /\/node_modules\/react-router\/.*\.mjs$/ }, handler: keepPlainRoutes },
  },
  {
    name: 'halvo-icon-lines',
    apply: 'build',
    transform: { filter: { id: /\/node_modules\/lucide-react\/.*\/icons\/.*\.mjs$/ }, handler: keepLines },
  },
]
