import type { Plugin } from 'vite'

/**
 * The router's own links and forms are made by calls that the bundler must take for effects, so all of them would be in
 * every first load. Marked as what they are, only those that we use stay.
 */
export const purePieces = (): Plugin => ({
  name: 'halvo-pure-pieces',
  apply: 'build',
  transform: {
    filter: { id: /\/node_modules\/react-router\/.*\.mjs$/ },
    handler: (code) =>
      code
        .replace(/^\w+\.displayName = "\w+";$/gm, '')
        .replace(/ = (React\w*\.(?:forwardRef|createContext|memo|lazy)\()/g, ' = /* @__PURE__ */ $1'),
  },
})
