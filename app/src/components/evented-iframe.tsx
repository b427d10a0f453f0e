import { Component, createRef, type IframeHTMLAttributes } from 'react';
import { isEqualReact } from '../flux/models/utils/equality';
import { clickAfterSlips } from '../platform/slipped-press';
import { refuseStrayFiles } from '../platform/stray-files';
import { dragPicturesAsFiles } from './evented-frame/frame-drags';
import { followLink } from './evented-frame/frame-links';
import { showMenuOfFrame } from './evented-frame/frame-menu';
import { passOnEvents } from './evented-frame/pass-on-events';
import { SearchableFrame } from './evented-frame/searchable-frame';

export interface EventedIFrameProps extends IframeHTMLAttributes<HTMLIFrameElement> {
  /** Whether searching the conversation also finds words in here. */
  readonly searchable?: boolean;
}

/**
 * A frame whose document the window writes itself, and which feels like a part of the window: keys,
 * links, menus and selections work as around it.
 */
export class EventedIFrame extends Component<EventedIFrameProps> {
  static readonly displayName = 'EventedIFrame';
  private readonly frame = createRef<HTMLIFrameElement>();
  private following = new AbortController();
  private searching: SearchableFrame | null = null;

  get element(): HTMLIFrameElement | null {
    return this.frame.current;
  }

  override componentDidMount() {
    // The word holds on for the document that is there. No other one that might come here gets it.
    this.element!.sandbox.remove('allow-scripts');
    if (this.props.searchable) this.searching = new SearchableFrame(this.element!);
    this.follow();
  }

  override shouldComponentUpdate(nextProps: EventedIFrameProps) {
    return !isEqualReact(nextProps, this.props);
  }

  override componentDidUpdate() {
    this.searching?.register();
  }

  override componentWillUnmount() {
    this.following.abort();
    this.searching?.dispose();
  }

  /**
   * To be called after each writing: a new document has lost all listeners.
   *
   * @param completeText makes at once what is still to be made of its text, for frames that can be searched
   */
  didReplaceDocument(completeText = () => {}): void {
    this.follow();
    this.searching?.didReplaceDocument(completeText);
  }

  setHeightQuietly(height: number): void {
    const { style } = this.element!;
    if (style.height !== `${height}px`) style.height = `${height}px`;
  }

  override render() {
    const { searchable: _searchable, ...attributes } = this.props;
    return <iframe title="iframe" seamless {...attributes} ref={this.frame} />;
  }

  private follow() {
    this.following.abort();
    this.following = new AbortController();
    const { signal } = this.following;
    const frame = this.element!;
    const { contentDocument: inner, contentWindow: view } = frame;
    if (!inner || !view) return;
    setTimeout(() => {
      if (signal.aborted) return;
      inner.addEventListener('click', event => followLink(frame, event), { signal });
      inner.addEventListener('contextmenu', event => showMenuOfFrame(frame, event), { signal });
      dragPicturesAsFiles(inner, signal);
      passOnEvents(frame, signal);
      clickAfterSlips(view, signal);
      refuseStrayFiles(inner, signal);
      // One selection at a time, as if it were one document.
      view.addEventListener('focus', () => getSelection()?.empty(), { signal });
      view.addEventListener('blur', () => view.getSelection()?.empty(), { signal });
    }, 1);
  }
}
