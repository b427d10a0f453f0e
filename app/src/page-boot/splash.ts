/** The colour that the main process has given the setup window already. */
const BACKGROUND = '#111316';

const STYLE = `
  #quenby-boot-splash {
    position: fixed;
    inset: 0;
    display: grid;
    place-items: center;
    background: ${BACKGROUND};
    -webkit-app-region: drag;
  }
  #quenby-boot-splash::after {
    width: 26px;
    height: 26px;
    box-sizing: border-box;
    border: 2px solid #ffffff30;
    border-top-color: #ffffffb0;
    border-radius: 50%;
    content: '';
    animation: quenby-boot-splash 0.8s linear infinite;
  }
  @keyframes quenby-boot-splash {
    to {
      transform: rotate(1turn);
    }
  }
`;

/** Fills a window that is seen before its interface is there. `displayWindow` takes it away. */
export function showSplash(): void {
  document.documentElement.style.background = BACKGROUND;
  const style = document.createElement('style');
  style.id = 'quenby-boot-splash-style';
  style.textContent = STYLE;
  document.head.append(style);
  const splash = document.createElement('div');
  splash.id = 'quenby-boot-splash';
  document.body.append(splash);
}
