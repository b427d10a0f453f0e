/** What we use of the `x11` package, which brings no types of its own. */
declare module 'x11' {
  export interface XDisplay {
    readonly client: XClient;
    readonly screen: readonly { readonly root: number }[];
  }

  type Answer<T> = (error: Error | null, answer: T) => void;

  /** The requests bear the protocol's own names. */
  export interface XClient {
    on(event: 'event', listener: (event: XEvent) => void): this;
    on(event: 'error', listener: (error: Error) => void): this;
    on(event: 'end', listener: () => void): this;
    off(event: 'event', listener: (event: XEvent) => void): this;
    /** The numbers of names, as far as they are known. */
    atoms: Readonly<Record<string, number>>;
    AllocID(): number;
    terminate(): void;
    sync(): Promise<void>;
    require(extension: string, answer: (error: Error | null, extension: any) => void): void;
    InternAtom(onlyIfExists: boolean, name: string, answer: Answer<number>): void;
    CreateWindow(
      id: number,
      parent: number,
      x: number,
      y: number,
      width: number,
      height: number,
      borderWidth: number,
      depth: number,
      windowClass: number,
      visual: number,
      values: Record<string, number>,
    ): void;
    ChangeWindowAttributes(id: number, values: Record<string, number>): void;
    GetWindowAttributes(id: number, answer: Answer<{ readonly mapState: number }>): void;
    DestroyWindow(id: number): void;
    ReparentWindow(id: number, parent: number, x: number, y: number): void;
    MapWindow(id: number): void;
    UnmapWindow(id: number): void;
    ConfigureWindow(id: number, values: Record<string, number>): void;
    GetGeometry(id: number, answer: Answer<XGeometry>): void;
    QueryTree(id: number, answer: Answer<XTree>): void;
    QueryPointer(id: number, answer: Answer<XPointer>): void;
    TranslateCoordinates(
      from: number,
      to: number,
      x: number,
      y: number,
      answer: Answer<{ readonly child: number; readonly destX: number; readonly destY: number }>,
    ): void;
    GetProperty(
      remove: number,
      id: number,
      property: number,
      type: number,
      offset: number,
      length: number,
      answer: Answer<{ readonly type: number; readonly data: Buffer }>,
    ): void;
    ChangeProperty(
      mode: number,
      id: number,
      property: number,
      type: number,
      format: 8 | 16 | 32,
      data: Buffer | string | readonly number[],
    ): void;
    DeleteProperty(id: number, property: number): void;
    SetSelectionOwner(id: number, selection: number, time: number): void;
    ConvertSelection(
      id: number,
      selection: number,
      target: number,
      property: number,
      time: number,
    ): void;
    SendEvent(destination: number, propagate: number, mask: number, event: object): void;
    SendClientMessage(
      destination: number,
      about: number,
      type: number,
      format: 8 | 16 | 32,
      data: readonly number[],
      mask?: number,
    ): void;
    GetKeyboardMapping(first: number, count: number, answer: Answer<number[][]>): void;
  }

  export interface XEvent {
    readonly name: string;
    readonly wid: number;
    readonly parent: number;
    readonly atom: number;
    readonly x: number;
    readonly y: number;
    readonly width: number;
    readonly height: number;
    readonly overrideRedirect: boolean;
    // Of a question about the selected text, and of the answer:
    readonly requestor: number;
    readonly selection: number;
    readonly target: number;
    readonly property: number;
    readonly time: number;
    // Of a message to the window manager:
    readonly message_type: number;
    readonly data: readonly number[];
  }

  export interface XGeometry {
    readonly xPos: number;
    readonly yPos: number;
    readonly width: number;
    readonly height: number;
  }

  export interface XTree {
    readonly parent: number;
    readonly children: readonly number[];
  }

  export interface XPointer {
    readonly rootX: number;
    readonly rootY: number;
    readonly keyMask: number;
  }

  export const eventMask: Readonly<Record<string, number>>;

  const x11: {
    createClient(
      options: { display?: string },
      answer: (error: Error | undefined, display: XDisplay) => void,
    ): XClient;
    readonly eventMask: typeof eventMask;
  };
  export default x11;
}
