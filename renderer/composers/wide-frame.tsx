import { Sparkles } from "lucide-react";
import { type ReactNode, type Ref, useMemo } from "react";
import { CLOUD_MODELS, cloudProviderForModel, PROVIDER_NAMES } from "../../shared/cloud-generation";
import { KIND_PRODUCT_AREAS, KIND_THEME_AREA_CLASSES } from "../theme/area-classes";
import { ProductAreaGradientIcon } from "../theme/area-icons";
import { Badge } from "../ui/badge";
import { cn } from "../ui/class-names";
import { IconTile } from "../ui/icon-tile";
import { ComposerNotice, StatusLine } from "./composer-notices";
import type { ComposedKind } from "./drafts";
import { HERO_SURFACE_CLASSES, QUICK_RECIPE_SURFACE_CLASSES } from "./fields/field-looks";
import { type GenerateAction, GenerateButton } from "./generate-button";
import { pickQuickRecipes } from "./pick-quick-recipes";

interface Idea {
  id: string;
  label: string;
}

interface WideFrameProps<Entry extends Idea> {
  projectKind: ComposedKind;
  hero: boolean;
  /** In place of the default heading, which shows `title`. */
  heading?: ReactNode;
  title: string;
  prompt: {
    ref?: Ref<HTMLTextAreaElement>;
    label: string;
    placeholder: string;
    maxLength?: number;
    value: string;
    onChange(text: string): void;
  };
  /** Three of them are shown, and drawn again when this is another list. */
  ideas: readonly Entry[];
  onIdea(idea: Entry): void;
  badge: string;
  /** What Generate would use just now. */
  modelId: string | null;
  /** The rows and notices of the card. */
  children: ReactNode;
  action: GenerateAction;
  footer?: ReactNode;
}

/** The words on the left, and on the right a card with the few settings that matter most. */
export function WideFrame<Entry extends Idea>(props: WideFrameProps<Entry>) {
  const { projectKind, hero } = props;
  return (
    <div
      className={cn(
        "relative grid grid-cols-[minmax(0,1fr)] gap-6 md:grid-cols-[minmax(0,1fr)_minmax(300px,340px)] lg:grid-cols-[minmax(0,1fr)_396px] lg:gap-10",
        KIND_THEME_AREA_CLASSES[projectKind],
        hero && "items-center",
      )}
    >
      <PromptColumn {...props} />
      <RecipeCard {...props} />
      {/* It hangs below, so that it moves nothing, and is wide, so that it hides little of the page. */}
      <div className="absolute inset-x-4 top-full z-10 mt-0.5 flex justify-end">
        <StatusLine message={props.action.statusMessage} className="shadow-floating" />
      </div>
    </div>
  );
}

function PromptColumn<Entry extends Idea>(props: WideFrameProps<Entry>) {
  const {
    hero,
    ideas: allIdeas,
    prompt: { label, onChange, ...field },
    action: { busy },
  } = props;
  const ideas = useMemo(() => pickQuickRecipes(allIdeas), [allIdeas]);

  return (
    <div className="flex flex-col">
      {props.heading ?? <DefaultHeading title={props.title} hero={hero} />}
      <textarea
        {...field}
        rows={4}
        aria-label={label}
        disabled={busy}
        onChange={({ target }) => onChange(target.value)}
        className={cn(
          "mt-5 resize-none rounded-card px-4 py-3 font-medium text-base/6 placeholder:font-normal focus-visible:outline-offset-0 disabled:opacity-60",
          hero
            ? [HERO_SURFACE_CLASSES, "placeholder:text-current/70"]
            : "border border-input bg-background placeholder:text-muted-foreground",
        )}
      />
      <div className="relative mt-3 flex flex-wrap gap-1.5 pl-10">
        <span className="eyebrow absolute left-0 font-semibold leading-7">Try</span>
        {ideas.map((idea) => (
          <button
            key={idea.id}
            type="button"
            disabled={busy}
            onClick={() => props.onIdea(idea)}
            className={cn(
              "control-text h-7 rounded-control border px-3 font-medium text-xs transition-colors enabled:hover:bg-current/20 disabled:opacity-60",
              hero
                ? "border-current/30 in-data-[app-theme=stability]:bg-wash in-data-[app-theme=tolmira]:bg-black/15"
                : "border-input",
            )}
          >
            {idea.label}
          </button>
        ))}
      </div>
    </div>
  );
}

function DefaultHeading({ title, hero }: { title: string; hero: boolean }) {
  return (
    <div className="flex items-center gap-3">
      {!hero && (
        <IconTile className="size-11 text-(color:--owner-accent)">
          <Sparkles />
        </IconTile>
      )}
      <div>
        <p className="eyebrow opacity-70">Tolmira generator</p>
        <h2 className="section-title">{title}</h2>
      </div>
    </div>
  );
}

function RecipeCard<Entry extends Idea>(props: WideFrameProps<Entry>) {
  const { projectKind, hero, badge, modelId, children, action, footer } = props;
  return (
    <div className={cn("p-4", hero ? ["rounded-card", QUICK_RECIPE_SURFACE_CLASSES] : "surface")}>
      <div className="mb-3 flex items-center justify-between gap-3">
        <h2 className="font-semibold">Generation recipe</h2>
        <Badge className="border border-current/30 bg-transparent text-current">{badge}</Badge>
      </div>
      <div className="flex flex-col gap-2">
        {children}
        <CloudModelNote modelId={modelId} />
      </div>
      <GenerateButton action={action} className="mt-4 text-(color:--owner-accent)">
        <QuickRecipeLabel projectKind={projectKind} withIcon={!action.busy}>
          {action.label}
        </QuickRecipeLabel>
      </GenerateButton>
      {footer && <div className="mt-3 flex justify-center">{footer}</div>}
    </div>
  );
}

/** Few rows name a model, and nobody should learn of a paid one from the bill. */
function CloudModelNote({ modelId }: { modelId: string | null }) {
  const model = CLOUD_MODELS.find(({ id }) => id === modelId);
  const provider = model && cloudProviderForModel(model.id);
  if (!provider) return null;
  return (
    <ComposerNotice tone="info" role="none">
      Uses {model.name}, billed to your {PROVIDER_NAMES[provider]} account.
    </ComposerNotice>
  );
}

function QuickRecipeLabel({
  projectKind,
  withIcon,
  children,
}: {
  projectKind: ComposedKind;
  withIcon: boolean;
  children: string;
}) {
  return (
    <>
      {withIcon && (
        <ProductAreaGradientIcon area={KIND_PRODUCT_AREAS[projectKind]} icon={Sparkles} />
      )}
      {/* The area's class again: its text colour depends on the button that it stands on. */}
      <span
        className={cn(
          KIND_THEME_AREA_CLASSES[projectKind],
          "bg-(image:--owner-text-image) bg-clip-text text-(color:--owner-text-foreground) brightness-80 dark:brightness-110",
        )}
      >
        {children}
      </span>
    </>
  );
}
