/** The desktop's notifications. So far it can only be asked whether the person wants quiet. */
export const NativeNotifications = {
  async doNotDisturb(): Promise<boolean> {
    return false;
  },
};
