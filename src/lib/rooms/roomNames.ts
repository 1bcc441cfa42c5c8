const LONGEST_NAME = 30

/** The name that a room gets in its address when somebody calls it so: "Team Call!" becomes "team-call". */
export const slugifyRoomName = (name: string): string =>
  name
    .toLowerCase()
    .replace(/[^a-z\d]+/g, '-')
    .slice(0, LONGEST_NAME)
    .replace(/^-+|-+$/g, '')

/** The same without dashes: "teamcall". */
export const compactRoomName = (name: string): string =>
  name
    .toLowerCase()
    .replace(/[^a-z\d]+/g, '')
    .slice(0, LONGEST_NAME)
