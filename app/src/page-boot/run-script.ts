/** Runs a script of our own origin. Several keep the order in which they were asked for. */
export function runScript(address: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const script = document.createElement('script');
    script.src = address;
    script.async = false;
    script.onload = () => resolve();
    script.onerror = () => reject(new Error(`The script ${address} could not be loaded`));
    document.head.append(script);
  });
}
