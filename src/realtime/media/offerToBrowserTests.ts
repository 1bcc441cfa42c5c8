import { loadMediaEngine } from './loadMediaEngine'

/** Lets browser tests drive the media network by itself, without a room around it. No part of a shipped build. */
Object.assign(window, { loadMediaEngine })

/** Tests that play the phone app wait for this event, and load the phone's plugins through it. */
const loadPhone = () => import('../local-media/native/testing/StandInPhone')
window.dispatchEvent(new CustomEvent('halvo:phone-offered', { detail: loadPhone }))
