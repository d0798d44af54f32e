/*
 * Draws the list of three cards on the sign-in screen, each a small picture made of markup above a
 * title and a line. Card gives them their common frame, and the portraits and the platform icons
 * are drawn from lists.
 */
import { Check } from 'lucide-react'
import type { ReactNode } from 'react'
import { ConferencingProviderIcon } from '#packages/ui/index.ts'
import { Attendee, ATTENDEES } from './attendee.tsx'
import { onThisMachine } from './on-this-machine.ts'

/**
 * Each name is both the React key and the provider that the icon is chosen by, so it must be
 * unique and one that ConferencingProviderIcon knows.
 */
const PLATFORMS = ['Zoom', 'Google Meet', 'Microsoft Teams', 'Slack']

/** What the app does, in three pictures. */
export function FeatureCards() {
  // The first two pictures are hidden from screen readers, as title and line carry the message.
  // Portraits are keyed by their wall colour, so no two may share one.
  return (
    <ul className="sign-in-cards" aria-label="What Kiroa does for you">
      <Card title="Done when the call ends" line="Notes, CRM updates and next steps, written for you.">
        <div className="sign-in-chips" aria-hidden>
          <span>
            <Check /> Notes ready
          </span>
          <span>
            <b>CRM</b> Stage → Evaluation
          </span>
          <span>
            <b>Next</b> Send SOC 2 report · Fri
          </span>
        </div>
      </Card>
      <Card title="No bot in the call" line={onThisMachine('Recorded in the background on your Mac. Nobody new joins.')}>
        <div className="sign-in-call" aria-hidden>
          <p>
            <i className="sign-in-live" /> Recording ·
            <span className="sign-in-wave">
              <i />
              <i />
              <i />
              <i />
            </span>
          </p>
          {ATTENDEES.map((looks) => (
            <Attendee key={looks.wall} {...looks} />
          ))}
          <span>No one else</span>
        </div>
      </Card>
      <Card title="Record anything, freely" line="Zoom, Meet, Teams and Slack huddles are detected automatically.">
        <div className="sign-in-platforms">
          {PLATFORMS.map((platform) => (
            <ConferencingProviderIcon key={platform} provider={platform} />
          ))}
          <span>+ any window</span>
        </div>
      </Card>
    </ul>
  )
}

/**
 * The picture stands before the heading in the markup, so it is also read first where it is not
 * hidden.
 */
function Card({ title, line, children }: { title: string; line: string; children: ReactNode }) {
  return (
    <li>
      <div className="sign-in-picture">{children}</div>
      <h2>{title}</h2>
      <p>{line}</p>
    </li>
  )
}
