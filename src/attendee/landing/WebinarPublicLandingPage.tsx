import WebinarLandingPage from './WebinarLandingPage'

/** A webinar's page with the buttons that put it into a calendar. */
export default function WebinarPublicLandingPage() {
  return <WebinarLandingPage showCalendar />
}
