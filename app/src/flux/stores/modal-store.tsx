/*
 * Wraps the element a caller hands over in a Modal frame and gives it to the inherited floating
 * container, which also holds the open state. Callers may use the methods directly or fire the two
 * actions, which the constructor binds to those same methods.
 */
import type { ReactElement } from 'react';
import { Modal } from '../../components/modal';
import { Actions } from '../actions';
import { FloatingStore } from './floating-store';

interface ModalRequest {
  readonly component: ReactElement;
  readonly height?: number;
  readonly width?: number;
}

/** The window's one dialog that is drawn within it. */
class ModalStoreClass extends FloatingStore {
  constructor() {
    super('quenby-modal-container');
    this.listenTo(Actions.openModal, this.openModal);
    this.listenTo(Actions.closeModal, this.closeModal);
  }

  isModalOpen(): boolean {
    return this.isOpen;
  }

  openModal({ component, height, width }: ModalRequest, whenOpen?: () => void): void {
    const modal = (
      <Modal height={height} width={width}>
        {component}
      </Modal>
    );
    this.open(modal, whenOpen);
  }

  closeModal(whenClosed?: () => void): void {
    this.close(whenClosed);
  }
}

export const ModalStore = new ModalStoreClass();
