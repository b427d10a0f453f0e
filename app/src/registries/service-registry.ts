type ServiceCallback = (service: any) => void;

/** Lets packages use each other's services, whichever of them starts first. */
class ServiceRegistryClass {
  private readonly services = new Map<string, object>();
  private readonly waiting = new Map<string, ServiceCallback[]>();

  /** Calls back as soon as there is such a service, or a moment later when there is one already. */
  withService(name: string, callback: ServiceCallback): void {
    if (this.services.has(name)) setTimeout(() => callback(this.services.get(name)), 0);
    else this.waiting.set(name, [...(this.waiting.get(name) ?? []), callback]);
  }

  registerService(name: string, service: object): void {
    this.services.set(name, service);
    const callbacks = this.waiting.get(name) ?? [];
    this.waiting.delete(name);
    for (const callback of callbacks) callback(service);
  }

  unregisterService(name: string): void {
    this.services.delete(name);
  }
}

export const ServiceRegistry = new ServiceRegistryClass();
