import { SoundRegistry } from 'quenby-exports';

const sounds = {
  send: 'quenby://custom-sounds/assets/CUSTOM_UI_Send_v1.ogg',
  confirm: 'quenby://custom-sounds/assets/CUSTOM_UI_Confirm_v1.ogg',
  'hit-send': 'quenby://custom-sounds/assets/CUSTOM_UI_HitSend_v1.ogg',
  'new-mail': 'quenby://custom-sounds/assets/CUSTOM_UI_NewMail_v1.ogg',
};

export function activate(): void {
  SoundRegistry.register(sounds);
}

export function deactivate(): void {
  SoundRegistry.unregister(Object.keys(sounds));
}
