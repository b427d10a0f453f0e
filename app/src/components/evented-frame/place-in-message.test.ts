import { expect, it } from 'vitest';
import { openPageModule } from '../../../../testing/page-module';
import type * as PlaceInMessage from './place-in-message';

/** What the page's script offers there. */
declare const tested: typeof PlaceInMessage;

it('moves the conversation to where a link of a message leads', async () => {
  const { page, close } = await openPageModule(
    'app/src/components/evented-frame/place-in-message.ts',
    {
      html: `<!doctype html><html style="zoom: 1.25"><body style="margin: 0">
        <div class="scroll-region-content" style="height: 100px; overflow: auto">
          <p style="height: 50px; margin: 0"></p><iframe style="height: 900px; border: 0"></iframe>
        </div>`,
    },
  );
  const places = await page.evaluate(() => {
    const frame = document.querySelector('iframe')!;
    const message = frame.contentDocument!;
    message.write(
      '<body style="margin: 0"><p style="height: 200px; margin: 0"></p><a name="Grüße 100%"></a>' +
        '<p style="height: 300px; margin: 0"></p><h2 id="news" style="margin: 0">News</h2>',
    );
    return ['#news', '#Gr%C3%BC%C3%9Fe%20100%25', '#Grüße 100%', '#lost', '#top'].map(link => {
      tested.scrollToPlace(frame, message, link);
      return Math.round(document.querySelector('div')!.scrollTop);
    });
  });
  expect(places).toEqual([550, 250, 250, 250, 50]);
  await close();
});
