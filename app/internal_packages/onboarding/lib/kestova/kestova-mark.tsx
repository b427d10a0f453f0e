/** Stands where other pages show whose mailbox it is about. */
export function KestovaMark() {
  return (
    <img className="kestova-mark" src="quenby://onboarding/assets/brand/kestova-mark.svg" alt="" />
  );
}
