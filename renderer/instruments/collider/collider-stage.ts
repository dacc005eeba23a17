import { clamp } from "../../../shared/clamp";
import type { SurfacePoint } from "../../../shared/instruments/instrument-settings";
import { reducedMotionQuery } from "../../ui/reduced-motion";
import { LISTENER, type MixSurface, placeOf, type StageSize } from "../mix/mix-surface";
import type { LiveSource } from "../session/use-controller";
import { COLLIDER_DEFAULT_STAGE_SIZE } from "./collider-mix";
import {
  COLLIDER_LISTENER_RADIUS,
  COLLIDER_NODE_RADIUS,
  type ColliderBody,
  estimateThrowVelocity,
  type PointerSample,
  stepColliderPhysics,
} from "./collider-physics";
import { StagePainter } from "./stage-painter";

/** The stage keeps no surface of its own: it reports every move, and draws what it reads back. */
interface StageOwner {
  readonly session: LiveSource;
  readonly surface: MixSurface;
  moveBody(key: string, point: SurfacePoint): void;
  setStageSize(size: StageSize): void;
}

interface Motion {
  physicsSpeed: number;
  collisionsEnabled: boolean;
  disabled: boolean;
}

type Pointer = Pick<PointerEvent, "pointerId" | "clientX" | "clientY" | "timeStamp">;

const SAMPLE_LIFE_MS = 100;
const RESTING_SPEED = 0.1;
const SMALLEST_MOVE = 0.01;
/** How long the rings take to follow a new level: about two polls. */
const LEVEL_EASE_MS = 110;
const TOOLBAR_MARGIN = 8;

/** Drags, flights and the rings' breath. It asks for frames only while something moves. */
export class ColliderStage {
  #size = COLLIDER_DEFAULT_STAGE_SIZE;
  #motion: Motion = { physicsSpeed: 0, collisionsEnabled: false, disabled: true };
  readonly #flying = new Map<string, ColliderBody>();
  #drag: { key: string; pointerId: number; grip: SurfacePoint; samples: PointerSample[] } | null =
    null;
  #level = 0;
  #frame: number | null = null;
  #lastFrameTime: number | null = null;
  #root: HTMLElement | null = null;
  #painter: StagePainter | null = null;
  /** What floats over the stage and takes the pointer. */
  #toolbars: DOMRect[] = [];
  readonly #reducedMotion = reducedMotionQuery();

  constructor(private readonly owner: StageOwner) {}

  /** Answers the function that lets go of the element. */
  readonly attach = (root: HTMLElement) => {
    this.#root = root;
    const toolbars = root.parentElement?.querySelectorAll(".collider-toolbar") ?? [];
    const observer = new ResizeObserver(() => this.#measure(root, toolbars));
    for (const element of [root, ...toolbars]) observer.observe(element);
    const unsubscribe = this.owner.session.subscribe(() => this.#refresh());
    return () => {
      observer.disconnect();
      unsubscribe();
      if (this.#frame !== null) cancelAnimationFrame(this.#frame);
      this.#frame = null;
      this.#root = null;
    };
  };

  /** After every render, which may have brought other elements. */
  update(motion: Motion) {
    this.#motion = motion;
    this.#painter = this.#root && new StagePainter(this.#root);
    this.#paint();
    this.#refresh();
  }

  grab(key: string, pointer: Pointer) {
    const centre = this.#centreOf(key);
    if (!centre) return;
    this.#flying.delete(key);
    const { x, y } = this.#pixelUnder(pointer);
    this.#drag = {
      key,
      pointerId: pointer.pointerId,
      grip: { x: x - centre.x, y: y - centre.y },
      samples: [{ ...centre, time: pointer.timeStamp }],
    };
  }

  isDraggedBy({ pointerId }: Pointer) {
    return this.#drag?.pointerId === pointerId;
  }

  follow(pointer: Pointer) {
    const drag = this.#drag;
    if (!drag) return;
    const { x, y } = this.#pixelUnder(pointer);
    const sample = { x: x - drag.grip.x, y: y - drag.grip.y, time: pointer.timeStamp };
    drag.samples = [...drag.samples, sample].filter(
      ({ time }) => sample.time - time <= SAMPLE_LIFE_MS,
    );
    this.#report(drag.key, sample);
  }

  /** Once it is dropped, the body flies on from where it is drawn, if the hand was quick enough. */
  throw() {
    const drag = this.#drag;
    const centre = drag && this.#centreOf(drag.key);
    const velocity = drag && !this.#reducedMotion.matches && estimateThrowVelocity(drag.samples);
    if (centre && velocity) {
      const { key } = drag;
      this.#flying.set(key, { key, ...centre, ...velocity, radius: radiusOf(key) });
    }
  }

  drop() {
    this.#drag = null;
    this.#refresh();
  }

  nudge(key: string, pixels: SurfacePoint) {
    const centre = this.#centreOf(key);
    this.#flying.delete(key);
    if (centre) this.#report(key, { x: centre.x + pixels.x, y: centre.y + pixels.y });
  }

  stopAll() {
    this.#flying.clear();
  }

  pointUnder(pointer: Pick<Pointer, "clientX" | "clientY">): SurfacePoint {
    const { x, y } = this.#pixelUnder(pointer);
    return { x: x / this.#size.width, y: y / this.#size.height };
  }

  #measure(root: HTMLElement, toolbars: Iterable<Element>) {
    const stage = root.getBoundingClientRect();
    if (stage.width <= 0 || stage.height <= 0) return;
    this.#size = { width: stage.width, height: stage.height };
    this.#toolbars = Array.from(toolbars, (toolbar) => {
      const { x, y, width, height } = toolbar.getBoundingClientRect();
      const top = y - stage.top - TOOLBAR_MARGIN;
      return new DOMRect(x - stage.left, top, width, height + 2 * TOOLBAR_MARGIN);
    });
    this.owner.setStageSize(this.#size);
    this.#paint();
    this.#refresh();
  }

  /** While frames run, the next one paints. */
  #refresh() {
    if (this.#frame !== null || !this.#root) return;
    this.#paint();
    if (!this.#isInFlight && this.#level === this.#heardLevel) this.#lastFrameTime = null;
    else this.#frame = requestAnimationFrame((now) => this.#drawFrame(now));
  }

  #drawFrame(now: number) {
    const elapsedMs = now - (this.#lastFrameTime ?? now);
    this.#lastFrameTime = now;
    if (this.#isInFlight) this.#fly(elapsedMs / 1000);
    const gap = this.#heardLevel - this.#level;
    const eased = this.#level + gap * (1 - Math.exp(-elapsedMs / LEVEL_EASE_MS));
    this.#level = Math.abs(gap) < 0.002 ? this.#heardLevel : eased;
    this.#frame = null;
    this.#refresh();
  }

  #fly(elapsedSeconds: number) {
    const bodies = stepColliderPhysics(
      this.#bodies.map((body) => this.#flying.get(body.key) ?? body),
      elapsedSeconds,
      this.#size.width,
      this.#size.height,
      this.#motion.physicsSpeed,
      this.#motion.collisionsEnabled,
    );
    this.#flying.clear();
    for (const body of bodies) {
      if (Math.hypot(body.vx, body.vy) > RESTING_SPEED) this.#flying.set(body.key, body);
      this.#report(body.key, body);
    }
  }

  /** As they are seen, without their speed. */
  get #bodies(): ColliderBody[] {
    const { listener, nodes } = this.owner.surface;
    return [{ id: LISTENER, ...listener }, ...nodes].map(({ id: key, ...place }) => ({
      key,
      ...this.#toPixels(key, place),
      vx: 0,
      vy: 0,
      radius: radiusOf(key),
    }));
  }

  get #isInFlight() {
    return this.#isMotionOn && this.#flying.size > 0 && !this.#motion.disabled && !this.#drag;
  }

  get #isMotionOn() {
    return this.#motion.physicsSpeed > 0 && !this.#reducedMotion.matches;
  }

  get #heardLevel() {
    const { live } = this.owner.session;
    if (live?.transport !== "playing" || !live.audioLevels || this.#reducedMotion.matches) return 0;
    return clamp((live.audioLevels.left + live.audioLevels.right) / 2, 0, 1);
  }

  #paint() {
    const isPlaying = this.owner.session.live?.transport === "playing";
    this.#painter?.paint({
      surface: this.owner.surface,
      size: this.#size,
      toPixels: this.#toPixels,
      level: isPlaying ? this.#level : null,
      isFlying: this.#flying.size > 0,
    });
  }

  #report(key: string, pixel: SurfacePoint) {
    const before = this.#centreOf(key);
    const { x, y } = this.#withinReach(key, pixel);
    if (before && Math.max(Math.abs(x - before.x), Math.abs(y - before.y)) < SMALLEST_MOVE) return;
    this.owner.moveBody(key, { x: x / this.#size.width, y: y / this.#size.height });
  }

  #centreOf(key: string) {
    const place = placeOf(this.owner.surface, key);
    return place && this.#toPixels(key, place);
  }

  /** Where a body is seen. Its place on the surface stays as it was left, for a higher window. */
  readonly #toPixels = (key: string, { x, y }: SurfacePoint) =>
    this.#withinReach(key, { x: x * this.#size.width, y: y * this.#size.height });

  /** Inside the stage and, unless it flies, beside a toolbar that would keep the pointer from it. */
  #withinReach(key: string, pixel: SurfacePoint): SurfacePoint {
    const radius = radiusOf(key);
    const { width, height } = this.#size;
    const x = clamp(pixel.x, radius, Math.max(radius, width - radius));
    const y = clamp(pixel.y, radius, Math.max(radius, height - radius));
    if (this.#isMotionOn && this.#flying.has(key)) return { x, y };
    const toolbar = this.#toolbars.find(
      ({ left, right, top, bottom }) =>
        x > left && x < right && y > top - radius && y < bottom + radius,
    );
    if (!toolbar) return { x, y };
    return { x, y: toolbar.top < height / 2 ? toolbar.bottom + radius : toolbar.top - radius };
  }

  #pixelUnder({ clientX, clientY }: Pick<Pointer, "clientX" | "clientY">) {
    const { left = 0, top = 0 } = this.#root?.getBoundingClientRect() ?? {};
    return { x: clientX - left, y: clientY - top };
  }
}

function radiusOf(key: string) {
  return key === LISTENER ? COLLIDER_LISTENER_RADIUS : COLLIDER_NODE_RADIUS;
}
