import { useEffect, useState } from 'react';

const currentTitle = () => AppEnv.getLoadSettings().title || '';

/** What a window without a frame is called, in the middle of its toolbar. */
export function WindowTitle() {
  const [title, setTitle] = useState(currentTitle);
  useEffect(() => {
    const subscription = AppEnv.onWindowPropsReceived(() => setTitle(currentTitle()));
    return () => subscription.dispose();
  }, []);
  return <div className="window-title">{title}</div>;
}
WindowTitle.displayName = 'WindowTitle';
