import { useLayoutEffect, useRef, useState, type KeyboardEvent, type PointerEvent } from 'react';
import { localized } from '../../../intl';
import { isComposing } from '../../../platform/composing-keys';
import { zoomOfPage } from '../../../platform/page-zoom';
import { RetinaImg } from '../../retina-img';
import { ScrollRegion } from '../../scroll-region';
import { categorizedEmojiList } from '../categorized-emoji';
import { bandsOf, emojiAt, titleAt, type Band } from './emoji-grid';
import { searchEmojiNames } from './emoji-names';
import { EmojiPainting } from './emoji-painting';

const SEARCH_RESULTS = 'Search Results';
const categoryNames = [...categorizedEmojiList.keys()];
const allBands = bandsOf(categorizedEmojiList);

/** A little below the category's title, so that its first row shows. */
const SCROLL_OFFSET = 16;

interface EmojiToolbarPopoverProps {
  readonly onInsertEmoji: (name: string) => void;
}

/** All emoji on one canvas; which of them the pointer is on is calculated. */
export function EmojiToolbarPopover({ onInsertEmoji }: EmojiToolbarPopoverProps) {
  const [searchValue, setSearchValue] = useState('');
  const [activeTab, setActiveTab] = useState<string | undefined>(categoryNames[0]);
  const [isScrolled, setScrolled] = useState(false);
  const [emojiName, setEmojiName] = useState<string>();
  const canvas = useRef<HTMLCanvasElement>(null);
  const region = useRef<ScrollRegion>(null);
  const [bands, setBands] = useState<readonly Band[]>(allBands);
  const painting = useRef<EmojiPainting>(null);

  useLayoutEffect(() => {
    painting.current = new EmojiPainting(canvas.current!);
    return () => painting.current!.end();
  }, []);
  useLayoutEffect(() => painting.current!.paint(bands), [bands]);
  useLayoutEffect(() => {
    if (activeTab) painting.current!.continueWith(activeTab);
  }, [activeTab]);

  const search = (text: string) => {
    setSearchValue(text);
    setActiveTab(text ? undefined : categoryNames[0]);
    setBands(text ? bandsOf(new Map([[SEARCH_RESULTS, searchEmojiNames(text)]])) : allBands);
  };
  const scrollToCategory = (title: string) => {
    if (searchValue) search('');
    setActiveTab(title);
    const { top } = allBands.find(band => band.title === title)!;
    // The canvas has its full height again only when it has been painted.
    requestAnimationFrame(() => {
      if (region.current) region.current.scrollTop = top + SCROLL_OFFSET;
    });
  };
  const followScrolling = () => {
    const { scrollTop } = region.current!;
    setScrolled(scrollTop !== 0);
    const title = titleAt(bands, scrollTop);
    if (title) setActiveTab(title);
  };
  const insertOnlyResult = (event: KeyboardEvent) => {
    const [{ title, names }] = bands as [Band];
    if (isComposing(event.nativeEvent)) return;
    if (event.key !== 'Enter' || title !== SEARCH_RESULTS || names.length !== 1) return;
    event.preventDefault();
    onInsertEmoji(names[0]!);
  };
  const emojiUnder = ({ clientX, clientY }: PointerEvent) => {
    const { left, top } = canvas.current!.getBoundingClientRect();
    const zoom = zoomOfPage();
    return emojiAt(bands, (clientX - left) / zoom, (clientY - top) / zoom);
  };

  return (
    <div className="emoji-button-popover" tabIndex={-1}>
      <div className={isScrolled ? 'emoji-tabs shadow' : 'emoji-tabs'}>
        {categoryNames.map(title => (
          <CategoryTab
            key={title}
            title={title}
            isActive={title === activeTab}
            onPress={() => scrollToCategory(title)}
          />
        ))}
      </div>
      <ScrollRegion className="emoji-finder-container" ref={region} onScroll={followScrolling}>
        <div className="emoji-search-container">
          <input
            type="text"
            className="search"
            placeholder={localized('Search')}
            value={searchValue}
            onChange={event => search(event.target.value)}
            onKeyDown={insertOnlyResult}
          />
        </div>
        <canvas
          ref={canvas}
          width={420}
          height={2000}
          onPointerDown={event => {
            const name = emojiUnder(event);
            if (name) onInsertEmoji(name);
          }}
          onPointerMove={event => setEmojiName(emojiUnder(event))}
          onPointerLeave={() => setEmojiName(undefined)}
        />
      </ScrollRegion>
      <div className="emoji-name">{emojiName ?? localized('Emoji Picker')}</div>
    </div>
  );
}

function CategoryTab(props: {
  readonly title: string;
  readonly isActive: boolean;
  readonly onPress: () => void;
}) {
  const slug = props.title.toLowerCase().replaceAll(' ', '-');
  return (
    <RetinaImg
      name={`icon-emojipicker-${slug}.png`}
      mode={RetinaImg.Mode.ContentIsMask}
      className={`emoji-tab ${slug}${props.isActive ? ' active' : ''}`}
      title={localized(props.title)}
      onMouseDown={props.onPress}
    />
  );
}
