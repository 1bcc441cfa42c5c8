import { loadMediaEngine } from './loadMediaEngine'

/** Lets browser tests drive the media network by itself, without a room around it. No part of a shipped build. */
Object.assign(window, { loadMediaEngine })
