/** Reads a setting that lists host names, separated by blanks or commas. */
export function readHostList(setting: string | undefined): string[] {
  return (setting ?? '')
    .toLowerCase()
    .split(/[\s,]+/)
    .filter(Boolean)
}

/** Whether a host is the domain itself or lies anywhere under it. */
export function isUnderDomain(host: string, domain: string): boolean {
  return host === domain || host.endsWith(`.${domain}`)
}
