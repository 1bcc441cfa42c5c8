import type { MediaAccess } from '../../state/MediaAccess'

/** The media channel that the page has been let into; empty until it has. */
export const requestedChannelOf = (access: MediaAccess): string =>
  access.at === 'granted' ? access.pass.requestedChannel.trim() : ''
