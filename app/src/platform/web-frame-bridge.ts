/** How large the page is shown. Both builds do it with the page's own means. */
export const webFrameBridge = {
  setZoomFactor(factor: number): void {
    const style = globalThis.document?.documentElement.style;
    style?.setProperty('zoom', String(factor));
    style?.setProperty('--zoom', String(factor));
    // Whatever has measured the page must do it again, as after a zoom by the browser.
    globalThis.dispatchEvent?.(new Event('resize'));
  },
  /** Pinching and turning the wheel never zoom the client's pages. */
  setVisualZoomLevelLimits(_minimum: number, _maximum: number): void {},
};
