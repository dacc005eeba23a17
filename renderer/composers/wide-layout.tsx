import { Sparkles } from "lucide-react";
import { useMemo } from "react";
import { KIND_PRODUCT_AREAS, KIND_THEME_AREA_CLASSES } from "../theme/area-classes";
import { ProductAreaGradientIcon } from "../theme/area-icons";
import { Badge } from "../ui/badge";
import { cn } from "../ui/class-names";
import { IconTile } from "../ui/icon-tile";
import { GenerationWarnings, ModelsFailureNotice, StatusLine } from "./composer-notices";
import type { ComposedKind } from "./drafts";
import { HERO_SURFACE_CLASSES, QUICK_RECIPE_SURFACE_CLASSES } from "./fields/field-looks";
import { GenerateButton, generateLabel } from "./generate-button";
import { composerHandoffState } from "./navigation-state";
import { pickQuickRecipes } from "./pick-quick-recipes";
import { ParametersForm } from "./recipe-form";
import type { Composer, ComposerProps } from "./use-composer";

type LayoutProps<K extends ComposedKind> = ComposerProps<K> & { composer: Composer<K> };

/** The words on the left, and on the right a card with the few settings that matter most. */
export function WideLayout<K extends ComposedKind>(props: LayoutProps<K>) {
  const hero = props.presentation === "hero";
  return (
    <div
      className={cn(
        "grid grid-cols-[minmax(0,1fr)] gap-6 md:grid-cols-[minmax(0,1fr)_minmax(300px,340px)] lg:grid-cols-[minmax(0,1fr)_372px] lg:gap-10",
        KIND_THEME_AREA_CLASSES[props.composer.form.kind.projectKind],
        hero && "items-center",
      )}
    >
      <PromptColumn {...props} />
      <RecipeCard {...props} />
    </div>
  );
}

function PromptColumn<K extends ComposedKind>(props: LayoutProps<K>) {
  const { composer, projectId, prompt, promptRef, onPromptChange } = props;
  const { kind, recipe, busy, variant } = composer.form;
  const { texts } = kind;
  const hero = variant === "hero";
  const isNewItem = projectId === undefined;
  const allIdeas = kind.ideas(recipe);
  const ideas = useMemo(() => pickQuickRecipes(allIdeas), [allIdeas]);

  return (
    <div className="flex flex-col">
      {props.heading ?? (
        <DefaultHeading
          title={isNewItem ? texts.title(recipe) : "Create another variation"}
          hero={hero}
        />
      )}
      <textarea
        ref={promptRef}
        rows={4}
        aria-label={texts.promptLabel}
        placeholder={isNewItem ? texts.promptPlaceholder(recipe) : texts.variationPlaceholder}
        value={prompt}
        disabled={busy}
        onChange={({ target }) => onPromptChange(target.value)}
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
            onClick={() => composer.applyIdea(idea)}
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

function RecipeCard<K extends ComposedKind>({
  composer,
  projectId,
  prompt,
  footer,
}: LayoutProps<K>) {
  const { form } = composer;
  const { projectKind } = form.kind;
  // The same element as before is not drawn again, so typing leaves the rows alone.
  const parameters = useMemo(() => <ParametersForm form={form} />, [form]);
  return (
    <div
      className={cn(
        "p-4",
        form.variant === "hero" ? ["rounded-card", QUICK_RECIPE_SURFACE_CLASSES] : "surface",
      )}
    >
      <div className="mb-3 flex items-center justify-between gap-3">
        <h2 className="font-semibold">Generation recipe</h2>
        <Badge className="border border-current/30 bg-transparent text-current">
          {badgeOf(composer)}
        </Badge>
      </div>
      <div className="flex flex-col gap-2">
        {parameters}
        <ModelsFailureNotice form={form} />
        <GenerationWarnings composer={composer} />
      </div>
      <GenerateButton composer={composer} className="mt-4 text-(color:--owner-accent)">
        <QuickRecipeLabel projectKind={projectKind} withIcon={!form.busy}>
          {generateLabel(form.busy, projectId, "Generate")}
        </QuickRecipeLabel>
      </GenerateButton>
      <StatusLine message={composer.statusMessage} />
      {footer && (
        <div className="mt-3 flex justify-center">
          {typeof footer === "function"
            ? footer(composerHandoffState(projectKind, prompt, composer.draft))
            : footer}
        </div>
      )}
    </div>
  );
}

function badgeOf<K extends ComposedKind>({ form, generating, hasModel }: Composer<K>) {
  if (generating) return "Accepting";
  if (form.busy) return "Generating";
  if (form.models === "loading") return "Loading";
  const { badges } = form.kind.texts;
  if (badges && form.models === "failed") return badges.failed;
  return badges && !hasModel ? badges.withoutModel : "Ready";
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
