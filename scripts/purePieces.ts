import type { Plugin } from 'vite'

/**
 * The router makes its pieces in ways that the bundler must take for effects, and its routes and links also serve pages
 * that load their data by the route: all of that would be in every first load. We use plain routes only, and need
 * neither the rest nor its hints for developers. Whoever changes that takes the last four lines out.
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

/** An icon is its lines: nobody asks for its name, its earlier names or the keys of the lines. */
export const keepLines = (icon: string): string =>
  icon
    .replace(/^__iconData\.node;$/m, '')
    .replace(/^ {2}(?:name: "[\w-]+"|size: 24),\n/gm, '')
    .replace(/,\s+aliases: \[[^\]]*\]/, '')
    .replace(/,\s+key: "\w+"/g, '')

/** Takes from the libraries of every first load what this application never uses. */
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
