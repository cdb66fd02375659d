module Sketchup
  # Something that the C API can read.
  class Record < Native::Object
    def self.reader(*names)
      names.each { |name| define_method(name) { fetch(name) } }
    end

    def store_all(**properties) = properties.each { |name, value| store(name, value) }
    def list(name) = fetch(name) || []
    def inspect = to_s
  end

  # A record with ids. It stays when it is erased, since undo brings it back as it was.
  class Entity < Record
    # Properties whose writers are edits; `convert` is called on what is assigned.
    def self.property(*names, convert: :itself)
      reader(*names)
      names.each { |name| define_method("#{name}=") { |value| edit(name => value.public_send(convert)) } }
    end

    def self.switch(*names)
      names.each do |name|
        define_method("#{name}?") { fetch(name) }
        define_method("#{name}=") { |value| edit(name => value ? true : false) }
      end
    end

    reader :model, :persistent_id

    def initialize(model, kind, **properties)
      super()
      self.kind = kind
      id = model.next_id
      store_all(model:, id:, persistent_id: id + 10_000, **properties)
    end

    def entityID = fetch(:id)
    def valid? = !fetch(:erased) && model.equal?(Sketchup.active_model)
    def deleted? = !valid?

    # Changes properties as one step that can be undone. The block, or `changed`, tells the extension.
    def edit(properties, &notify)
      check_valid
      before = properties.to_h { |name, _| [name, fetch(name)] }
      model.history.perform(properties, before) do |values|
        store_all(**values)
        notify ? notify.call : changed
      end
    end

    # Comes into the model as a step that can be undone; `added` and `removed` tell the extension.
    def enter(owner, list)
      @place = [owner, list]
      change_presence(true)
      self
    end

    # The same for what is there from the start, or comes with its owner: no step, and no word to the extension.
    def lie_in(owner, list)
      @place = [owner, list]
      owner.set_listed(list, self, true)
    end

    def leave
      check_valid
      change_presence(false)
    end

    def check_valid
      raise TypeError, "reference to deleted #{self.class}" unless valid?
    end

    private

    def change_presence(present)
      model.history.perform(present, !present) do |there|
        owner, list = @place
        owner.set_listed(list, self, there)
        store(:erased, !there)
        there ? added : removed
      end
    end
  end

  # One of the model's lists.
  class Collection
    include Enumerable

    def initialize(model, list)
      @model = model
      @list = list
    end

    def to_a = @model.list(@list)
    def each(&) = to_a.each(&)
    def size = to_a.size
    alias length size

    def [](key) = key.is_a?(Integer) ? to_a[key] : find { |item| item.name == key }
  end
end
