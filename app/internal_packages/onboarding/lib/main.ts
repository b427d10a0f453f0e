import { ComponentRegistry, WorkspaceStore } from 'quenby-exports';
import { OnboardingRoot } from './onboarding-root';
import { OnboardingStore } from './onboarding-store';

export function activate() {
  WorkspaceStore.defineSheet('Main', { root: true }, { list: ['Center'] });
  AppEnv.themes.forceBaseTheme();
  void OnboardingStore.prepare()
    .catch(AppEnv.reportError)
    .then(() =>
      ComponentRegistry.register(OnboardingRoot, { location: WorkspaceStore.Location.Center }),
    );
}

export function deactivate() {}

export function serialize() {}
