import { join, resolve } from 'node:path'

/** Where the shell finds its own pages and bridges, and the web build that lies beside the shell's folder. */
export interface ShellFiles {
  distDir: string
  icon: string
  page: (name: 'chrome' | 'updating') => string
  bridge: (name: 'app' | 'chrome' | 'securityCheck') => string
}

/** `folder` holds the built shell, in the sources as in an installed app. */
export function locateShellFiles(
  folder: string,
  isDev: boolean,
  distDir = resolve(folder, '../../dist'),
): ShellFiles {
  return {
    distDir,
    icon: join(isDev ? resolve(folder, '../../public') : distDir, 'halvo-desktop-icon.png'),
    page: (name) => join(folder, `${name}.html`),
    bridge: (name) => join(folder, `${name}Bridge.cjs`),
  }
}
