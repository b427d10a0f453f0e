/*
 * Draws two still lifes of the client for looking at its styles: a mailbox made of plain markup,
 * and a gallery of controls, fields, menus, banners and icons. A call to show prepares the globals
 * that the components read, empties the page and mounts one of the two. The texts and states are
 * constants in here, so a view looks the same each time, and no store or server is needed. The
 * picture names lead through RetinaImg to the manifest, which therefore has to be in place before
 * the first render.
 */
import { createRoot } from 'react-dom/client';
import { BoldedSearchResult } from '../../app/src/components/bolded-search-result';
import { Notification } from '../../app/src/components/notification';
import { RetinaImg } from '../../app/src/components/retina-img';
import { Spinner } from '../../app/src/components/spinner';
import { Switch } from '../../app/src/components/switch';
import { useImageManifest, type ImageManifest } from '../../app/src/flux/models/utils/image-names';

/**
 * Shared by Icon and the gallery's list of icons, so that a picture is drawn in the same way in a
 * toolbar and in the list.
 */
const MASK = RetinaImg.Mode.ContentIsMask;

/** What the page shows: "mailbox" or "controls". */
export function show(view: string, images: ImageManifest): void {
  // Has to come before the render, since the components below pass on nothing but file names. The
  // platform is fixed, so the machine that runs the browser does not matter here.
  useImageManifest(images, 'linux');
  // Stands in for the client's environment and replaces the whole global at each call. It has
  // nothing but an empty savedState: a component that reads anything else from AppEnv gets
  // undefined, and what it needs must be added here.
  Object.assign(globalThis, { AppEnv: { savedState: {} } });
  // Each call gets an element of its own, because React does not expect a second root on a
  // container that already has one.
  const root = document.createElement('div');
  // Gives children with a height in percent something to measure against, as long as the body has
  // a height itself.
  root.style.height = '100%';
  // Takes out everything that the body held, so that measurements over the whole document find
  // elements of the new view alone.
  document.body.replaceChildren(root);
  // Any name but "controls" leads to the mailbox, so a misspelt view raises no error. React may
  // put the elements in place after this function has returned, so whoever measures them has to
  // wait for them.
  createRoot(root).render(view === 'controls' ? <Controls images={images} /> : <Mailbox />);
}

/**
 * Icon name without its ending, label, and a count for those that have a badge. "inbox" becomes
 * inbox.png with a badge of 12, while "starred" has no third entry and gets no badge. A count of 0
 * would not hide the badge but print a bare 0, as React renders numbers. Labels serve as keys and
 * must differ. The first folder is the selected one, whatever it is called.
 */
const FOLDERS = [
  ['inbox', 'Inbox', 12],
  ['starred', 'Starred'],
  ['snoozed', 'Snoozed'],
  ['sent', 'Sent'],
  ['drafts', 'Drafts', 2],
  ['archive', 'Archive'],
  ['spam', 'Spam'],
  ['trash', 'Trash'],
] as const;

/**
 * Sender, time, subject, beginning of the text, and a state that becomes a class of the row:
 * "unread" gives "thread-row unread". Subjects serve as keys and must differ. The selected entry
 * is the conversation that the reading column of Mailbox shows with a text of its own, so a change
 * to its subject, sender or first words belongs in both places.
 */
const THREADS = [
  [
    'Maria Jensen, Tom',
    '10:42',
    'Offer for the roof',
    'The builder has sent a new offer, with the gutters this time. It',
    'unread',
  ],
  [
    'City Library',
    '09:15',
    'Two books are due on Friday',
    'You can renew them until Thursday evening, unless somebody',
    'unread',
  ],
  [
    'Ines Moreau',
    'Yesterday',
    'Re: Photos from the lake',
    'What a day! I have put the rest into the shared folder, there are',
    'selected',
  ],
  [
    'Railway Tickets',
    'Yesterday',
    'Your journey to Ghent',
    'Coach 14, seats 61 and 62. Please be at the platform five',
    '',
  ],
  [
    'Jonas Weber',
    'Mon',
    'Minutes of the meeting',
    'Everything that we decided, and who does what until the end of',
    '',
  ],
  [
    'Dr. Achterberg',
    '28 May',
    'Appointment moved',
    'I am sorry that I have to move our appointment to the following',
    '',
  ],
  [
    'Anna',
    '27 May',
    'Recipe',
    'You wanted to know how much flour goes into it: 400 grams, and',
    '',
  ],
  [
    'Electricity Works',
    '25 May',
    'Statement for May',
    'Your statement is ready. The amount will be taken from your',
    '',
  ],
] as const;

/**
 * Each name is used three times: as key, as title and as part of a picture's name. "archive" asks
 * for toolbar-archive.png, so an entry needs a picture of that name in the manifest.
 */
const TOOLS = ['archive', 'trash', 'spam', 'snooze', 'star', 'markasunread', 'movetofolder', 'tag'];

/**
 * Adds the ending, so callers write "inbox" for inbox.png. It always uses the mask mode; a picture
 * that should not be drawn as a mask goes to RetinaImg directly, as some do in the gallery.
 */
function Icon({ name }: { readonly name: string }) {
  return <RetinaImg name={`${name}.png`} mode={MASK} />;
}

/**
 * Imitates the main window with its class names alone: a toolbar above folders, conversations and
 * one open message. The buttons have no handlers. The tests find their elements by classes such as
 * btn, sidebar-row and selected, so a renamed class drops out of their checks without a failure.
 * Two elements are selected here, the first folder and one conversation, and with forced colours
 * both must show an outline.
 */
function Mailbox() {
  return (
    <div className="style-page">
      <div className="sheet-toolbar">
        <div className="sheet-toolbar-container">
          <div className="item-container">
            <div className="toolbar-window-controls">
              <button className="close" />
              <button className="minimize" />
              <button className="maximize" />
            </div>
            <div style={{ width: 116 }} />
            <button className="btn btn-toolbar">
              <Icon name="toolbar-compose" />
            </button>
            <div style={{ width: 298 }} />
            {TOOLS.map(name => (
              <button key={name} className="btn btn-toolbar" title={name}>
                <Icon name={`toolbar-${name}`} />
              </button>
            ))}
            <div className="item-spacer" />
            <button className="btn btn-toolbar">
              <Icon name="windows-menu-icon" />
            </button>
          </div>
        </div>
      </div>
      <div className="columns">
        <div className="column-RootSidebar">
          {FOLDERS.map(([icon, name, count], index) => (
            <div key={name} className={index === 0 ? 'sidebar-row selected' : 'sidebar-row'}>
              <Icon name={icon} />
              {name}
              {count && <span className="badge">{count}</span>}
            </div>
          ))}
          <div className="sidebar-heading">Folders</div>
          {['House', 'Travel', 'Taxes 2026'].map(name => (
            <div key={name} className="sidebar-row">
              <Icon name="folder" />
              {name}
            </div>
          ))}
        </div>
        <div className="column-ThreadList">
          {THREADS.map(([from, date, subject, snippet, state]) => (
            <div key={subject} className={`thread-row ${state}`}>
              <div className="line">
                <span className="from">{from}</span>
                <time>{date}</time>
              </div>
              <div className="subject">{subject}</div>
              <div className="snippet">{snippet}</div>
            </div>
          ))}
        </div>
        <div className="column-MessageList">
          <div className="reading">
            <h2>Re: Photos from the lake</h2>
            <div className="message-head">
              <div className="avatar">IM</div>
              <div className="details">
                <b>Ines Moreau</b>
                <div className="to">to me and Tom</div>
              </div>
              <time>Yesterday, 18:20</time>
            </div>
            <p>Hi both,</p>
            <p>
              What a day! I have put the rest into the <a>shared folder</a>, there are 48 now. Tom,
              the one with the dog in the boat is yours to frame.
            </p>
            <p>Shall we go again in August? The hut is free from the 14th on.</p>
            <p>Ines</p>
            <button className="btn">
              <Icon name="toolbar-reply" />
              Reply
            </button>{' '}
            <button className="btn">
              <Icon name="toolbar-forward" />
              Forward
            </button>
          </div>
        </div>
      </div>
    </div>
  );
}

/**
 * Shows controls side by side in states that otherwise take some doing to reach, such as a refused
 * password or a lost connection. The states are fixed by props and classes: the switches get
 * handlers that do nothing, and the fields use default values, which React lets people edit
 * without a handler. Buttons, menu items and labels are also measured by the tests, so a longer
 * text here can make them fail at the narrow window size.
 */
function Controls({ images }: { readonly images: ImageManifest }) {
  // The last section walks through the manifest's keys, so a new picture appears without a change
  // here. Its pattern decides on the mode: the first five words count at the start of a name,
  // "spinner" anywhere in it. So wendmoor-offline.png matches and leaves the mode to RetinaImg,
  // while toolbar-star.png does not match and is drawn as a mask. A picture whose own colours must
  // be kept needs a name that the pattern covers, or the pattern needs another word. That section
  // spans all columns of the grid's explicit layout.
  return (
    <div className="gallery">
      <section>
        <h3>Buttons</h3>
        <div className="row">
          <button className="btn btn-emphasis">Send</button>
          <button className="btn">Save Draft</button>
          <button className="btn btn-disabled">Not now</button>
        </div>
        <div className="row">
          <button className="btn btn-danger">Delete</button>
          <button className="btn btn-danger-outline">Remove Account</button>
        </div>
        <div className="row">
          <button className="btn btn-small">Small</button>
          <button className="btn btn-large">Large</button>
          <span className="button-group">
            <button className="btn">Day</button>
            <button className="btn">Week</button>
            <button className="btn">Month</button>
          </span>
        </div>
        <div className="row">
          <button className="btn btn-icon">
            <Icon name="toolbar-star" />
          </button>
          <button className="btn btn-icon btn-enabled">
            <Icon name="toolbar-star-selected" />
          </button>
          <button className="btn btn-icon">
            <Icon name="toolbar-snooze" />
          </button>
        </div>
        <div className="row">
          <Switch checked onChange={() => {}} label="On" />
          <Switch onChange={() => {}} label="Off" />
          <label>
            <input type="checkbox" defaultChecked /> Remind me
          </label>
          <label>
            <input type="radio" defaultChecked /> Always
          </label>
        </div>
      </section>
      <section>
        <h3>Fields</h3>
        <div className="form-field">
          <label>Your name</label>
          <input defaultValue="Ann Martin" />
        </div>
        <div className="form-field">
          <label>Address</label>
          <input placeholder="ann@example.com" />
          <span className="hint">Where others reach you</span>
        </div>
        <div className="form-field">
          <label>Password</label>
          <input type="password" aria-invalid defaultValue="secret" />
          <span className="hint error">The server did not accept it</span>
        </div>
        <div className="form-field">
          <label>Language</label>
          <select>
            <option>English</option>
          </select>
        </div>
      </section>
      <section>
        <h3>Menus</h3>
        <div className="card menu">
          <div className="header-container">
            <input placeholder="Move to…" />
          </div>
          <div className="content-container">
            <div className="item selected">
              <Icon name="inbox" />
              Inbox
            </div>
            <div className="item checked">
              <Icon name="archive" />
              <BoldedSearchResult value="Archive" query="arc" />
            </div>
            <div className="item divider">Folders</div>
            <div className="item">
              <Icon name="folder" />
              Taxes 2026
            </div>
            <div className="item divider" />
            <div className="item">
              Maria Jensen <span className="secondary">(maria@example.com)</span>
            </div>
          </div>
        </div>
      </section>
      <section>
        <h3>Banners</h3>
        <div className="row">
          <Notification
            title="Quenby is offline"
            subtitle="Mail is sent as soon as you are connected again."
            icon="wendmoor-offline.png"
            isDismissable
            actions={[{ label: 'Try Again', fn: () => {} }]}
          />
        </div>
        <div className="row">
          <Notification
            title="Cannot sign in to ann@example.com"
            icon="wendmoor-error.png"
            isError
            actions={[{ label: 'Reconnect', fn: () => {} }]}
          />
        </div>
        <div style={{ position: 'relative', height: 40 }}>
          <Spinner visible />
        </div>
      </section>
      <section style={{ gridColumn: '1 / -1' }}>
        <h3>Icons</h3>
        <div className="icons">
          {Object.keys(images).map(name => (
            <RetinaImg
              key={name}
              name={name}
              title={name}
              mode={/^(file|wendmoor|setup|modal|dropdown)|spinner/.test(name) ? undefined : MASK}
            />
          ))}
        </div>
      </section>
    </div>
  );
}
